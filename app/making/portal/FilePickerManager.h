#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Group.h"

// Lets somebody choose a picture of this device for a form. Who has none of their own finds a few that come with the
// program where the chooser first opens.
class FilePickerManager final : public Component {
 public:
  Ref<Group> canvas;  // takes no input meanwhile
  Event<const std::string&> OnSelectImage;
  Event<> OnCancelPicker;

  void ShowFilePicker();

 private:
  void OnChooseFile(const std::vector<std::string>& paths);
  void OnCancelFilePicker();
  void Lock(bool locked);
};
