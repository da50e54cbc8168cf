#pragma once
#include "app/backend/access/QueltSceneApproval.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/making/portal/VisibilityChoice.h"
#include "base/Task.h"

namespace Quelt::Approval {

// The dialog in which one decides who may see a space or a scene. That of a scene also says whether it is listed for
// everybody, that of a space lists its scenes.
class QueltVisibilitySheet final : public Object {
 public:
  static constexpr float Width = 640, ScenesHeight = 260;
  static constexpr int Order = 29003;
  using Space = std::shared_ptr<SimpleTP>;
  using Scene = std::shared_ptr<TPScene>;
  static void OpenSpace(Space space, Action<> changed);
  static void OpenScene(Scene scene, Action<> changed, Action<> returnTo = {});
  static void Close();
  static bool IsOpen();

 private:
  static QueltVisibilitySheet& Begin(bool forSpace, std::string_view title, Action<> changed);
  Task<> LoadScenes();
  void LoadApproval();
  void Draw();  // as soon as nobody uses it
  void Fill();
  void DrawListing(Node& body);
  void DrawScenes(Node& body);
  void DrawScene(Node& parent, const Scene& scene);
  void DrawFooter();
  void Refresh();
  void Save();
  void Saved(const QueltSceneVisibility::Outcome& outcome);
  void OpenApproval();
  void Back();
  bool Editable() const { return space_ || QueltSceneVisibility::SceneSupported(*scene_); }

  Own<Creator::CreatorModal> modal_;
  Own<VisibilityChoice> choice_;
  Space space_;
  Scene scene_;  // one of the two
  Action<> changed_, back_;
  std::optional<ApprovalState> approval_;
  std::optional<std::vector<Scene>> scenes_;
  bool scenesFailed_ = false, saving_ = false;
  bool unsure_ = false;  // after a failed answer: the backend may have done it all the same
  bool Changes() const { return unsure_ || choice_->Pending(); }
  Ref<Label> status_;
  Ref<Button> saveButton_;
};

// Opens that dialog for the card on which its button stands.
class QueltVisibilityButton final : public Component {
 public:
  void Open();
  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace Quelt::Approval
