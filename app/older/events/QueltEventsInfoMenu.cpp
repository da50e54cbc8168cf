/*
 * Shows the running or just failed task as a card on the screen, and as one line on the wrist of a
 * headset. Changes of tasks, events or language only mark the card as stale; OnFrame then builds
 * it anew, and between two builds Tick alone renews the time that is left. Nothing of the list is
 * kept here: each build asks the scenarios again.
 */
#include "app/older/events/QueltEventsInfoMenu.h"

#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Scenarios = QueltEventsScenarios;
using UI::ScreenPlace, UI::ScreenPlaces;

namespace {

std::string Progress() {
  return std::to_string(Scenarios::tasksDone()) + "/" + std::to_string(Scenarios::totaltasks());
}
std::string Seconds(int left) { return QueltLoc::Plural("older.seconds", left, {left}); }

}  // namespace

void QueltEventsInfoMenu::Boot() {
  Scenes::Kept().Add("QueltEventsInfoMenu").Add<QueltEventsInfoMenu>();
  QueltWristMenu::AddStatus("older", "flag", &QueltEventsInfoMenu::OnWrist);
}

void QueltEventsInfoMenu::OnCreate() {
  // Several changes within one frame cost a single redraw this way.
  const auto stale = [this] { stale_ = true; };
  Scenarios::Changed->Listen(Action<>(this, stale));
  QueltTriggerEventManager::Changed->Listen(Action<const std::string&>(this, [this](auto&) { stale_ = true; }));
  QueltLoc::Changed().Listen(Action<>(this, stale));
}

std::string QueltEventsInfoMenu::OnWrist() {
  const auto event = QueltTriggerEventManager::Find(Scenarios::Shown());
  // A failed list no longer counts as started, so this has to come before the next test, which
  // would return an empty line.
  if (Scenarios::failed()) return QueltLoc::Get("older.task.failed");
  if (!event || !Scenarios::started()) return {};
  const std::optional<int> left = Scenarios::remainingTime();
  return event->ShownName() + " · " + Progress() + (left ? " · " + Seconds(*left) : "");
}

void QueltEventsInfoMenu::OnFrame() {
  const bool failed = Scenarios::failed();
  // Both are compared in each frame because they change without an event: failed() ends by mere
  // passing of time, and showInfoMenu just sets a flag. If both change at once, the second is
  // noticed a frame later.
  if (std::exchange(failed_, failed) != failed || std::exchange(seen_, *wanted_) != *wanted_) stale_ = true;
  if (std::exchange(stale_, false)) Redraw();
  if (left_) Tick();
}

void QueltEventsInfoMenu::Redraw() {
  // Neither card_ nor left_ is reset by hand. The tests of them here and in OnFrame count on a Ref
  // becoming false once its node is destroyed.
  if (card_) DestroyNow(card_->node());
  // Time left is at least 0, so -1 makes the next Tick fill the new label in any case.
  leftShown_ = -1;
  const auto event = QueltTriggerEventManager::Find(Scenarios::Shown());
  if (!event || (!Scenarios::started() && !failed_) || !*wanted_ || DeviceManager::IsHeadset()) return;
  card_ = ScreenPlaces::Add(ScreenPlace::Left, "OlderTask").FillWidth();
  Node& card = card_->body();
  const char* icon = failed_ ? "timer" : "flag";
  const ColorRole colour = failed_ ? ColorRole::Danger : ColorRole::Accent;
  // For a task with a time limit, the Tick at the end of this method replaces this short form with
  // one that has the clock.
  card_->SetShort(icon, Progress(), failed_ ? QueltLoc::Get("older.task.failed") : event->ShownName());

  Box& head = CreatorUI::Row(card, "Head", 8, 26);
  CreatorUI::Icon(head, icon, 20, colour);
  Label& title = CreatorUI::Words(head, event->ShownName(), TextRole::Subheading);
  title.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  title.node().name = "Title";
  Factory::FillWidth(title);
  const Color ink = UI::QueltPaper::At(head, colour);
  CreatorUI::Pill(head, Progress(), ink.WithAlpha(0.16f), ink, TextRole::BodyStrong).node().name = "Progress";
  Label& line = CreatorUI::Words(card, failed_ ? QueltLoc::Get("older.task.failed") : event->ShownDescription(),
                                 TextRole::BodySmall, failed_ ? ColorRole::Danger : ColorRole::TextSecondary);
  line.SetTags(false).SetWrap(true);
  line.node().name = "Description";
  // Between two tasks, after a failure and for a task without a limit there is no clock row. left_
  // then stays empty and OnFrame doesn't tick.
  if (!Scenarios::remainingTime()) return;
  Box& row = CreatorUI::Row(card, "Left", 5, 24);
  CreatorUI::Icon(row, "timer", 16);
  left_ = CreatorUI::Words(row, "", TextRole::BodyStrong, ColorRole::TextSecondary).SetWrap(false);
  Tick();
}

void QueltEventsInfoMenu::Tick() {
  constexpr int Soon = 10;  // seconds
  const int left = Scenarios::remainingTime().value_or(0);
  // This runs in each frame, but the texts are only set when the whole second changes.
  if (std::exchange(leftShown_, left) == left) return;
  left_->SetText(Seconds(left));
  const auto event = QueltTriggerEventManager::Find(Scenarios::Shown());
  if (event) card_->SetShort("timer", Progress() + " · " + ClockText::Minutes(left), event->ShownName());
  // 11 seconds still have the quiet colour, 10 have the warning one.
  CreatorUI::Tone(*left_, left <= Soon ? ColorRole::Danger : ColorRole::TextSecondary);
}

}  // namespace Quelt::Creator
