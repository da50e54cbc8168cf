/*
 * Turns changes made in windows into quiet saves of `SceneSaver`. A change sets `wanted_` and a
 * time, `OnFrame` starts the save when that has come or the window has closed, and a failure sets
 * both again. While nothing is wanted the component rests, so whatever sets `wanted_` has to wake
 * it.
 */
#include "app/making/saving/WindowSaver.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/panels/WorkWindows.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"

using Quelt::Creator::WorkWindows;

namespace {

// A setting of the whole scene is written when its window closes. If the scene had none before, its record is made
// first, which takes a while.
bool IsFromWindow(const RuntimeMadeObject& element) {
  constexpr double ToMakeRecord = 5;  // seconds
  const double since = WorkWindows::SinceOpen();
  const bool standsNowhere = Distance(element.node().position(), QueltRecords::Nowhere) < 1;
  // Zero or less means that a window is open. Three seconds after closing, a record at `Nowhere`
  // still counts, but one that stands in the space doesn't.
  return since <= 0 || (standsNowhere && since < ToMakeRecord);
}

}  // namespace

void WindowSaver::OnCreate() {
  Instance = this;
  RoomBaseline::Changing->Listen(this, &WindowSaver::HearChange);
  SceneSaver::SceneSaved->Listen(this, &WindowSaver::HearSaved);
  Rest();
}

WindowSaver::State WindowSaver::Now() {
  if (SceneSaver::BlocksSaving()) return State::Never;
  if (!Instance) return State::Saved;
  if (Instance->failed_) return State::NotSaved;
  return Instance->wanted_ || Instance->saving_ ? State::Saving : State::Saved;
}

void WindowSaver::SaveSoon() {
  if (Instance) Instance->Want();
}

void WindowSaver::HearChange(RuntimeMadeObject& element) {
  if (IsFromWindow(element)) Want();
}

// Somebody has pressed the button after we had failed.
void WindowSaver::HearSaved() {
  if (failed_) saveAt_ = Clock::RealTime();
}

void WindowSaver::Want() {
  if (TPSaver::SceneId() <= 0 || SceneSaver::BlocksSaving() || !ScenePermissionService::Instance().MayEditScene())
    return;
  // Each change puts the save off by three seconds again, but after a failure the longer pause
  // stays as it is.
  if (!failed_) saveAt_ = Clock::RealTime() + SaveAfter;
  if (std::exchange(wanted_, true)) return;
  Wake();
  (*Changed)();
}

void WindowSaver::OnFrame() {
  if (!wanted_) return Rest();
  if (QueltEditRecorder::PlacesTogether()) return;  // all of it is saved, or nothing
  const bool closed = !failed_ && WorkWindows::SinceOpen() > 0;
  if (saving_ || SceneSaver::Instance->isSaving() || (!closed && Clock::RealTime() < saveAt_)) return;
  Save().Forget();
}

Task<> WindowSaver::Save() {
  // Cleared before the wait, so that a change during the save sets it again and gets a save of its
  // own.
  wanted_ = false;
  saving_ = true;
  const bool saved = co_await SceneSaver::Instance->SaveQuietly(failed_);
  if (Ended()) co_return;
  saving_ = false;
  // Failures in a row wait 15, 30, 60 and then 120 seconds each; a success goes back to 15.
  again_ = failed_ && !saved ? std::min(2 * again_, MostBetween) : AgainAfter;
  failed_ = !saved;
  if (failed_) {
    wanted_ = true;
    saveAt_ = Clock::RealTime() + again_;
  }
  if (wanted_) Wake();
  (*Changed)();
}
