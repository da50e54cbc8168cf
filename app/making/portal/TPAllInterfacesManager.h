#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/making/portal/PortalStatus.h"
#include "base/Task.h"

class MySceneCreator;
class MySceneDocumentsUpload;
class MySceneLister;
class MyTPCreator;
class MyTpLister;

// Switches between the panels in which one makes spaces: their lists, their forms, and the files of a scene.
class TPAllInterfacesManager final : public Component {
 public:
  Ref<MyTPCreator> createTpInterface;
  Ref<MyTpLister> tpLister;
  Ref<MySceneLister> SceneLister;
  Ref<MySceneCreator> createSceneInterface;
  Ref<MySceneDocumentsUpload> sceneUploadDocuments;
  Ref<PortalStatus> errorTxt;

  static TPAllInterfacesManager* Choose();  // the tab of the home screen with it; none elsewhere
  void HideInterfaces();
  // Goes on with `go` once nothing is lost that somebody has written on the open page.
  void LeaveForm(const Action<>& go) { GoOnceAsked(go).Forget(); }
  void ShowTpListInterface();
  void ShowSceneList(int space);  // the heading stays as it is
  void ShowSceneList(const SimpleTP& space);
  void ShowCreateTPInterface();
  void ShowUpdateTPInterface(const std::shared_ptr<SimpleTP>& space);
  void ShowCreateSceneInterface(int space);
  void ShowUpdateSceneInterface(const std::shared_ptr<TPScene>& scene);
  void ShowSceneUploadDocuments(const std::shared_ptr<TPScene>& scene);

  void OnCreate() override;
  void OnEnable() override;

 private:
  Task<> GoOnceAsked(Action<> go);
  void ChosenAgain(Node& panel);
  void RememberScenes();  // whoever enters one of them comes home to this list
  std::vector<Node*> Panels() const;
  SimpleTP opened_;  // the space whose scenes were listed last
};
