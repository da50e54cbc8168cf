#include "app/making/saving/QueltSceneChip.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/saving/SceneSaver.h"
#include "app/room/RoomTool.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/TextField.h"

using Quelt::Editing::EditBar;
using Quelt::UI::Answer, Quelt::UI::QueltLoc, Quelt::UI::QueltPopup, Quelt::UI::QueltToasts;

namespace {

bool IsSaving() { return SceneSaver::Instance && SceneSaver::Instance->isSaving(); }
int Count() { return static_cast<int>(QueltSceneChanges::Ensure().Count()); }
int CountNow() { return static_cast<int>(QueltSceneChanges::Ensure().CountNow()); }

// What is being typed counts, and one writes on.
void StoreTyping() {
  const Node* selected = EventSystem::Selected();
  const Ref<TextField> field = selected ? selected->Get<TextField>() : nullptr;
  if (!field || !field->typing()) return;
  const size_t anchor = field->anchor(), caret = field->caret();
  field->StopTyping();
  if (!field) return;
  field->StartTyping();
  field->Select(anchor, caret);
}

RoomTool::Face FaceNow() {
  if (IsSaving()) return {"cloud_upload", "scene.saving"};
  return Count() ? RoomTool::Face{"save", "scene.unsaved"} : RoomTool::Face{"check_circle", "scene.saved"};
}

}  // namespace

void QueltSceneChip::AddToBar() {
  RoomTools::Add({.id = "SceneState",
                  .group = RoomTool::Group::Saving,
                  .icon = "check_circle",
                  .label = "scene.saved",
                  .press = &QueltSceneChangesPanel::Toggle,
                  .lit = &QueltSceneChangesPanel::IsOpen,
                  .badge = [] { return IsSaving() ? 0 : Count(); },
                  .face = &FaceNow});
  QueltSceneChanges::Changed->Listen(&EditBar::Refresh);
}

// The bar that shows it goes with editing.
void QueltSceneChip::SayUnsaved() {
  const int count = CountNow();
  if (count == 0 || SceneSaver::BlocksSaving() || IsSaving()) return;
  QueltToasts::ShowAction(
      count == 1 ? QueltLoc::Get("scene.changes.one") : QueltLoc::Get("scene.changes.many", {count}), "save",
      QueltLoc::Get("scene.changes.save"), Action<>(&QueltSceneChangesPanel::SaveShortcut));
}

Task<bool> QueltSceneChip::AskToSave() {
  const int count = CountNow();
  if (!EverEdited || count == 0 || SceneSaver::BlocksSaving() || !SceneSaver::Instance || IsSaving()) co_return true;
  const Answer answer = co_await QueltPopup::Ask(
      {.title = QueltLoc::Get("scene.leave.title"),
       .message = count == 1 ? QueltLoc::Get("scene.leave.one") : QueltLoc::Get("scene.leave.many", {count}),
       .confirm = QueltLoc::Get("scene.leave.save"),
       .cancel = QueltLoc::Get("scene.leave.dontSave"),
       .escape = Answer::Replaced});
  if (answer == Answer::Yes && SceneSaver::Instance) co_return co_await SceneSaver::Instance->SaveNow();
  co_return answer != Answer::Replaced;
}

void QueltSceneChip::OnFrame() {
  const bool edits = QueltEditPresenter::IsEditing();
  if (std::exchange(edits_, edits) && !edits) SayUnsaved();
  if (!edits) return;
  EverEdited = true;
  if (QueltEditPresenter::IsCovered()) return;
  if (!Keyboard::Control() && !Keyboard::Meta()) return;
  const Key key = Keyboard::Printing("s");
  if (!Keyboard::WentDown(key == Key::None ? Key::S : key)) return;
  StoreTyping();
  QueltSceneChangesPanel::SaveShortcut();
}
