#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/files/downloads/QueltObjectKinds.h"
#include "app/making/portal/PortalStatus.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"

class TPAllInterfacesManager;
class MySceneDocumentsUpload;

// The row of a file.
class DocumentElement final : public Component {
 public:
  Ref<Label> fileName;
  Ref<Button> deleteBtn;
  std::string Id;          // empty until the backend has it
  std::string path;        // on this device, or where the backend keeps it
  std::string photograph;  // a PNG of a model that was just chosen
  size_t kind = 0;
};

// The files that belong to a scene: models, pictures, sounds and films. New ones are chosen first, then sent together.
class MySceneDocumentsUpload final : public Component {
 public:
  struct Kind {
    std::string_view type, icon, titleKey, addKey;
    std::vector<std::string> extensions;
    std::string_view mime;  // the file's extension follows where this ends in "/"
    Quelt::UI::QueltObjectKinds::Kind shows;
  };
  static const std::vector<Kind>& Kinds();

  Ref<TPAllInterfacesManager> windowsManager;
  Ref<Button> returnBtn, uploadBtn;
  Ref<Label> heading;
  Ref<Group> uiGroup;
  Ref<PortalStatus> errorTxt;
  Ref<DocumentElement> rowPattern;
  std::vector<Ref<Node>> contents;  // for the rows of each kind
  std::shared_ptr<TPScene> currentScene;

  void Activate(const std::shared_ptr<TPScene>& scene);
  void ChooseFile(size_t kind);
  void Upload();
  void Return();

  void OnCreate() override;

 private:
  void EnableCanvas(bool usable) { uiGroup->SetInteractable(usable); }
  Task<> List(int turn);  // asks until it knows
  void ShowFiles(const std::vector<TPDocumentsGetResult>& files);
  DocumentElement& AddRow(size_t kind, const std::string& name, const std::string& path);
  void Chosen(size_t kind, const std::string& path);
  void ShowWaiting();
  Task<bool> Send(int turn);
  Task<bool> Send(Ref<DocumentElement> row, size_t place, size_t count);
  Task<> Delete(Ref<DocumentElement> row);
  std::vector<Ref<DocumentElement>> filesToUpload_;
  int turn_ = 0;  // answers for an earlier scene are dropped
};
