/*
 * Opens the chooser for pictures and locks the form's canvas until it answers. Both answers unlock
 * the canvas before listeners are told, so they find the form usable.
 */
#include "app/making/portal/FilePickerManager.h"

#include "app/interface/files/QueltFilePicker.h"
#include "base/PerRun.h"

using Quelt::UI::QueltFilePicker;

namespace {
PerRun<bool> choseBefore{false};  // then it opens where one was
}

void FilePickerManager::ShowFilePicker() {
  Lock(true);
  QueltFilePicker::ChooseFile({this, &FilePickerManager::OnChooseFile}, {this, &FilePickerManager::OnCancelFilePicker},
                              choseBefore ? "" : QueltFilePicker::SamplePictures().path, {".jpg", ".jpeg", ".png"});
}

void FilePickerManager::OnChooseFile(const std::vector<std::string>& paths) {
  // Cancelling leaves this as it was, so the samples come up again until something has been
  // chosen.
  choseBefore = true;
  Lock(false);
  // Needs at least one path, and uses the first.
  OnSelectImage(paths.front());
}

void FilePickerManager::OnCancelFilePicker() {
  Lock(false);
  OnCancelPicker();
}

void FilePickerManager::Lock(bool locked) {
  if (canvas) canvas->SetInteractable(!locked);
}
