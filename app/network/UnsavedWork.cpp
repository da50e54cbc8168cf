/*
 * Settles whether the person may leave while work is unsaved. Features register kinds, and the
 * functions here ask those for counts, running saves and notes. MayGo hands out one run of Ask,
 * which ends the typing and then repeats a round: tell what is held back, hear the room, let
 * running saves end, count, ask. Counting comes last because each step before it may still change
 * the number.
 */
#include "app/network/UnsavedWork.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::Answer, Quelt::UI::QueltLoc, Quelt::UI::QueltPopup, Quelt::UI::QueltToasts;

namespace {

PerRun<std::vector<UnsavedWork::Kind>> kinds;
PerRun<Ref<JoinedRoom>> letGo;  // the room whose changes the person doesn't want to save
PerRun<Task<bool>> asking;

Task<> EndTyping() {
  const Node* selected = EventSystem::Selected();
  const Ref<TextField> field(selected ? selected->Get<TextField>() : nullptr);
  if (!field || !field->typing()) co_return;
  field->StopTyping();
  co_await NextFrame();  // some features take the text over in their next frame
}

// What makers have just changed counts once it has come back from the room.
Task<> HearChanges() {
  constexpr double Patience = 2;  // seconds
  if (!BundleSpawner::Instance || !Multiplayer::InRoom() || !ScenePermissionService::Instance().MayEditScene())
    co_return;
  const Task<> heard = BundleSpawner::Instance->HearAll();
  // Polls instead of awaiting the task, so a room that doesn't answer holds the question up for
  // about two seconds and no longer.
  for (const double until = Clock::RealTime() + Patience; !heard.Done() && Clock::RealTime() < until;)
    co_await NextFrame();
}

Task<bool> SaveAll() {
  // A copy, since a save may take many frames and an Add meanwhile could move the vector's
  // elements under the loop.
  const std::vector<UnsavedWork::Kind> all = *kinds;
  for (const UnsavedWork::Kind& kind : all) {
    if (kind.count && kind.count() && !co_await kind.save()) co_return false;
  }
  co_return true;
}

void LetGo() {
  for (const UnsavedWork::Kind& kind : *kinds) {
    if (kind.letGo) kind.letGo();
  }
}

Task<bool> Ask() {
  // An earlier choice is taken back first. With it, IsSaving would say false for the same room and
  // SavesEnd below wouldn't wait.
  letGo = Ref<JoinedRoom>();
  co_await EndTyping();
  for (;;) {
    (*VirtualWorldManager::leaving)();
    co_await HearChanges();
    co_await UnsavedWork::SavesEnd();
    // Others may have gone on meanwhile, so count again after each save.
    const size_t count = UnsavedWork::Count();
    if (count == 0) {
      LetGo();
      co_return true;
    }
    std::string note;
    for (const UnsavedWork::Kind& kind : *kinds) note += kind.note ? kind.note() : "";
    const Answer answer = co_await UnsavedWork::AskToSave(count, note);
    if (answer == Answer::Other) {
      // From here on IsSaving is false for this room, so LeaveOnceSaved doesn't wait for a save
      // that nobody wants.
      letGo = Ref<JoinedRoom>(Multiplayer::Client().room());
      LetGo();
      co_return true;
    }
    // After saves that worked the loop counts again: with 3 saved and 1 added meanwhile, the
    // question comes back for that 1.
    if (answer != Answer::Yes || !co_await SaveAll()) co_return false;
  }
}

}  // namespace

void UnsavedWork::Add(Kind kind) { kinds->push_back(std::move(kind)); }
const std::vector<UnsavedWork::Kind>& UnsavedWork::All() { return *kinds; }

Task<Answer> UnsavedWork::AskToSave(size_t count, const std::string& note) {
  std::string message = count == 1 ? QueltLoc::Get("scene.leave.one") : QueltLoc::Get("scene.leave.many", {count});
  if (!note.empty()) message += " " + note;
  return QueltPopup::Ask({.title = QueltLoc::Get("scene.leave.title"),
                          .message = message,
                          .confirm = QueltLoc::Get("scene.leave.save"),
                          .other = QueltLoc::Get("scene.leave.dontSave")});
}

size_t UnsavedWork::Count() {
  size_t count = 0;
  for (const Kind& kind : *kinds) count += kind.count ? kind.count() : 0;
  return count;
}

bool UnsavedWork::IsSaving() {
  // The choice holds only for the room it was made in. An empty letGo is ruled out first, or it
  // would match being in no room.
  if (*letGo && letGo->Get() == Multiplayer::Client().room()) return false;
  bool any = false;
  for (const Kind& kind : *kinds) any |= kind.isSaving && kind.isSaving();  // each of them may begin one
  return any;
}

Task<> UnsavedWork::SavesEnd() {
  if (!IsSaving()) co_return;
  QueltToasts::Show(QueltLoc::Get("hud.leaveAfterSave"), Quelt::UI::ToastKind::Info, LongestSave);
  for (const double until = Clock::RealTime() + LongestSave; IsSaving() && Clock::RealTime() < until;)
    co_await NextFrame();
  QueltToasts::DismissAll();
}

Task<bool> UnsavedWork::MayGo() {
  // Two ways out at the same time share one question; only a finished one is replaced.
  if (!*asking || asking->Done()) *asking = Ask();
  return *asking;
}
