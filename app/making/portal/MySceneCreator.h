#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/interface/panels/CardGround.h"
#include "app/making/portal/PortalForm.h"
#include "base/Event.h"
#include "base/PerRun.h"

// One of the surroundings that a new scene can begin with, or none.
class SceneEnvironementSelection final : public Component {
 public:
  Ref<Label> title;
  Ref<Image> imageBackground;
  Ref<Node> placeholder;  // stands where there is no picture
  std::string id;         // empty: none

  void Init(const std::string& identifier, const std::string& name, const std::string& picture);
  void SetSelectedVisual(bool on) { Quelt::Creator::ShowChosen(node(), on); }
};

// The form in which one makes a scene in a space of one's own, or changes it.
class MySceneCreator final : public PortalForm {
 public:
  static inline PerRun<Event<>> Made;    // a new scene, and its maker is about to see it
  static constexpr float RetryWait = 2;  // seconds until the surroundings are asked for again
  Ref<Button> editResourcesBtn;
  Ref<Node> environementsInterface, environementsContent;
  Ref<SceneEnvironementSelection> prefabEnvironement, latestEnvironemntSelected;
  int currentTpId = -1;                 // the space
  std::shared_ptr<TPScene> updateData;  // none while a new one is made

  void ActivateCreate(int space, bool isHidden = false);  // a space that others don't find
  void ActivateUpdate(const std::shared_ptr<TPScene>& scene);
  void ClearAllFields() { ClearCommon(); }
  void OnSelectEnvironement(SceneEnvironementSelection& entry);
  void SetSelectedEnvironementByName(std::string_view identifier);
  void OnClickCreateScene();
  void OnClickUpdateScene();
  void OnClickReturn();
  void OnClickEditResources();

 protected:
  std::string Written() const override;

 private:
  void Open(bool making);
  void ClearEnvironementContent();
  Task<> GetEnvironements(int turn);
  SceneEnvironementSelection& AddEnvironement();
  void Apply(SceneCreation& request, bool hadPassword) const;
  bool CheckFields();
  static std::string PictureOf(const std::string& surroundings);  // of a scene that has none of its own
  SceneCreation Request() const;
  Task<> Send(SceneCreation request, int turn);
  void Note(const SceneCreation& saved);
  int turn_ = 0;  // answers to what an earlier opening asked are dropped
};
