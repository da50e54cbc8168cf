#include "app/making/saving/QueltSceneChip.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneSaver.h"
#include "engine/input/Keyboard.h"

using Quelt::Editing::EditBar;

namespace {

bool Saving() { return SceneSaver::Instance && SceneSaver::Instance->isSaving(); }
int Count() { return static_cast<int>(QueltSceneChanges::Ensure().Count()); }

EditBar::Face FaceNow() {
  if (Saving()) return {"cloud_upload", "scene.saving"};
  return Count() ? EditBar::Face{"save", "scene.unsaved"} : EditBar::Face{"check_circle", "scene.saved"};
}

}  // namespace

void QueltSceneChip::AddToBar() {
  EditBar::Add({.name = "SceneState",
                .group = EditBar::Group::Saving,
                .icon = "check_circle",
                .key = "scene.saved",
                .press = &QueltSceneChip::SaveShortcut,
                .count = [] { return Saving() ? 0 : Count(); },
                .face = &FaceNow});
  QueltSceneChanges::Changed->Listen(&EditBar::Refresh);
}

void QueltSceneChip::SaveShortcut() {
  if (Saving()) return;
  if (!Count()) return Quelt::UI::QueltToasts::ShowKey("scene.changes.allSaved");
  if (SceneSaver::Instance) SceneSaver::Instance->SaveNow().Forget();
}

void QueltSceneChip::OnFrame() {
  if (!QueltEditPresenter::IsEditing()) return;
  EverEdited = true;
  if (!(Keyboard::Control() || Keyboard::Meta()) || Quelt::Editing::EditTypingFocus::Active()) return;
  const Key key = Keyboard::Printing("s");
  if (Keyboard::WentDown(key == Key::None ? Key::S : key)) SaveShortcut();
}
