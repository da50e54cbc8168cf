#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/making/portal/PortalList.h"
#include "app/making/portal/QueltViewSwitch.h"
#include "app/making/sharing/ShareTarget.h"

class MySceneLister;

// The card of a scene among those of one's own space.
class SceneElement final : public Quelt::UI::QueltCoverCard {
 public:
  Ref<Button> edit, visibility, erase;  // for the owner alone
  std::shared_ptr<TPScene> sceneData;
  Ref<MySceneLister> mySceneLister;

  void OnEnable() override;
  void OnDisable() override;
  void Fill() override;
  std::optional<Quelt::Share::ShareTarget> Shared() const;
  void ShowBadges();
  void OnClickJoinScene();
  void OnClickEditScene();
  void OnClickDeletScene();

 protected:
  std::string_view TipKey() const override { return "mine.scene.enter.tip"; }
  bool Known() const override { return sceneData != nullptr; }
  TPSLoader* Loader() const override { return nullptr; }
};

// The scenes of one's own space.
class MySceneLister final : public PortalList {
 public:
  Ref<SceneElement> scenePrefab;
  Ref<Button> returnBtn;
  Ref<Quelt::UI::QueltViewSwitch> view;
  int currentTPId = -1;  // of the space whose scenes are listed
  bool isOwnSpace_ = true;

  void OnClickListScenes(const SimpleTP& space);
  void TryAgain() override { Ask(std::to_string(currentTPId), ++load_).Forget(); }
  void OnClickJoinScene(const std::shared_ptr<TPScene>& scene);
  void OnClickCreateScene();
  void OnClickEditScene(const std::shared_ptr<TPScene>& scene);
  void OnClickDeleteScene(SceneElement& card);
  void OnClickReturn();

 private:
  Task<> Ask(std::string space, int load);
  void Translate();
  Task<> AskAnew(int load);  // for the space, too
  void Card(TPScene scene);
  int load_ = 0;  // answers to earlier ones are dropped
  bool listed_ = false;
  Vector2 left_;         // where one was before the same scenes were asked for again
  std::string clicked_;  // the scene whose card was clicked last
  double clickedAt_ = 0;
  int64_t clickedIn_ = 0;  // the frame
};
