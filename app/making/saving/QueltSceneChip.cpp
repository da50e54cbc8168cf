/*
 * Ties the count of unsaved changes to the bar of tools, the pencil, the question on leaving and
 * the save shortcut. AddToBar and Boot only hand over functions, which read the state afresh from
 * QueltSceneChanges, SceneSaver and WindowSaver when they are called. OnFrame looks after the
 * pencil at all times and goes on to the shortcut only during editing. On the way it sets
 * EverEdited, which CountBeforeLeaving reads later.
 */
#include "app/making/saving/QueltSceneChip.h"

#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/saving/WindowSaver.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/scene/SceneMakers.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

using Quelt::Editing::EditBar;
using Quelt::UI::QueltCounts, Quelt::UI::QueltLoc, Quelt::UI::QueltSharedHud, Quelt::UI::QueltButton;
using Quelt::UI::QueltTooltipTarget;

namespace {

bool IsSaving() { return SceneSaver::Instance && SceneSaver::Instance->isSaving(); }
int Count() { return static_cast<int>(QueltSceneChanges::Ensure().Count()); }
int CountNow() { return static_cast<int>(QueltSceneChanges::Ensure().CountNow()); }

// Changes of others concern only the last person who could still save them.
size_t CountBeforeLeaving() {
  if (!SceneSaver::Instance || SceneSaver::BlocksSaving()) return 0;
  const JoinedRoom* room = Multiplayer::Client().room();
  const bool othersStay = room && room->players.size() > 1;
  // With 3 unsaved changes and two people in the room, somebody who hasn't edited in this run gets
  // 0, and 3 once the other has gone. After editing it is 3 in both cases.
  return QueltSceneChip::EverEdited || !othersStay ? QueltSceneChanges::Ensure().CountNow() : 0;
}

Task<bool> SaveBeforeLeaving() {
  // Without a saver this is false and nothing is awaited. Known is awaited only after a save that
  // worked, and doesn't alter the result.
  const bool saved = SceneSaver::Instance && co_await SceneSaver::Instance->SaveLatest();
  if (saved) co_await QueltSceneChanges::Ensure().Known();
  co_return saved;
}

// Takes over the text of the field in which somebody is writing, and lets them go on.
void StoreTyping() {
  const Node* selected = EventSystem::Selected();
  const Ref<TextField> field = selected ? selected->Get<TextField>() : nullptr;
  if (!field || !field->typing()) return;
  // Read before the typing stops, because the selection is put back from these two once it starts
  // again.
  const size_t anchor = field->anchor(), caret = field->caret();
  field->StopTyping();
  // Ending the typing can set off other code that removes the field, so the reference is checked
  // again.
  if (!field) return;
  field->StartTyping();
  field->Select(anchor, caret);
}

// Those who stay and may save it.
std::string OtherMakers() {
  std::vector<std::string> names;
  if (const JoinedRoom* room = CountNow() ? Multiplayer::Client().room() : nullptr) {
    for (const auto& [actor, person] : room->players) {
      if (!person->local && SceneMakers::Includes(person.Get())) names.push_back(person->nickname);
    }
  }
  return names.empty() ? "" : QueltLoc::Get("scene.leave.others", {Text::Join(names, ", ")});
}

// A window in which somebody works says so as well.
bool IsBeingKept() { return IsSaving() || WindowSaver::Now() == WindowSaver::State::Saving; }

RoomTool::Face FaceNow() {
  // Saving goes before the count, and the badge gives 0 for the same condition, so no number
  // stands beside the cloud.
  if (IsBeingKept()) return {"cloud_upload", "scene.saving"};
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
                  .badge = [] { return IsBeingKept() ? 0 : Count(); },
                  .face = &FaceNow});
  QueltSceneChanges::Changed->Listen(&EditBar::Refresh);
  WindowSaver::Changed->Listen(&EditBar::Refresh);
}

void QueltSceneChip::Boot() {
  UnsavedWork::Add({.name = "scene",
                    .count = &CountBeforeLeaving,
                    .isSaving = &IsSaving,
                    .save = &SaveBeforeLeaving,
                    .letGo = &RoomBaseline::LetGo,
                    .note = &OtherMakers});
}

// The bar that says how much isn't saved goes with editing. Nobody's play is interrupted for it: the pencil has a dot.
void QueltSceneChip::MarkPencil() {
  constexpr double LookEvery = 0.5;  // seconds
  if (Clock::RealTime() < nextLook_) return;
  // Set before the pencil is looked for, so a missing one is also tried only twice a second: after
  // a look at 10.0 the next comes at 10.5 or later.
  nextLook_ = Clock::RealTime() + LookEvery;
  Node* pencil = QueltSharedHud::Find(QueltSharedHud::Bar::Rail, "Edit");
  if (!pencil) return;
  const bool waits = !QueltEditPresenter::IsEditing() && Count() && !IsSaving() && !SceneSaver::BlocksSaving();
  QueltCounts::ShowDot(*pencil->Get<QueltButton>(), waits);
  pencil->Need<QueltTooltipTarget>().SetKey(waits ? "edit.begin.unsaved" : "edit.begin.tip");
}

void QueltSceneChip::OnFrame() {
  MarkPencil();
  if (!QueltEditPresenter::IsEditing()) return;
  // Stands before the check for a cover, so that covered editing counts too. Nothing here sets it
  // back when editing ends.
  EverEdited = true;
  if (QueltEditPresenter::IsCovered()) return;
  if (!Keyboard::Control() && !Keyboard::Meta()) return;
  const Key key = Keyboard::Printing("s");
  // If no key is found that prints an s, the key S itself is taken.
  if (!Keyboard::WentDown(key == Key::None ? Key::S : key)) return;
  // Must come before the save, or the text still being typed would be left out of it.
  StoreTyping();
  QueltSceneChangesPanel::SaveShortcut();
}
