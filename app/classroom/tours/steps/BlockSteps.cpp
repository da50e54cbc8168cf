// The first script: a press on the switch lights the lamp.
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"
#include "app/classroom/tours/BlockLesson.h"
#include "app/classroom/tours/QueltTourSwitch.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/making/editing/QueltEditPresenter.h"

namespace Quelt::Tutorial {

namespace {

using Lesson = BlockLesson;
constexpr std::string_view OnPress = "trigger_selection_on_mouse", ShowOrHide = "appearance_inverse_visibility",
                           ItsSwitch = "TUT_Switch", ItsLamp = "TUT_LampPost";

bool EditorClosed() { return !CommandsManager::EditorShown(); }
TourStep::Boxes EditorButton(std::string_view name) { return TourTargets::One(TourTargets::Under("EditUI", name)); }

// A person who skips one of these steps has had enough of scripts: the others end with the editor.
void GiveUp() {
  // Steps call this when skipped, and the last one when it begins, so it must also work with the
  // editor already closed: Instance is touched only while the editor is shown.
  CobbleDropdownPopup::Close();
  if (!EditorClosed()) CommandsManager::Instance->Close();
}

// Closing the editor halfway ends these steps too.
TourStep InEditor(std::string line, std::string icon, std::function<TourStep::Boxes()> hud,
                  std::function<bool()> done) {
  // The same test ends a step and skips it. So a goal that is reached beforehand needs no step,
  // and once the editor is closed the remaining editor steps fall away one after another.
  const auto over = [done = std::move(done)] { return EditorClosed() || done(); };
  return {.line = std::move(line),
          .icon = std::move(icon),
          .hud = std::move(hud),
          .guard = true,
          .done = over,
          .skipIf = over,
          .onSkip = &GiveUp};
}

TourStep OnPage(std::string line, std::string icon, std::function<TourStep::Boxes()> hud,
                std::function<TourStep::Boxes()> allow, std::function<bool()> done) {
  TourStep step = InEditor(std::move(line), std::move(icon), std::move(hud), std::move(done));
  step.allow = std::move(allow);
  // Set for each step on the page, not just the first, since the page may have changed in between.
  step.enter = &Lesson::MakeEditable;
  return step;
}

// No manager or no current page counts as not running.
bool PageRuns() {
  const PageManager* pages = PageManager::Instance.Get();
  return pages && pages->CurrentPage && pages->CurrentPage->IsExecuting;
}

TourStep::Boxes WayToSecond() {
  // Once the block is on the page, the way leads to that block, no longer to the palette.
  const BlockView* block = Lesson::OnPage(ShowOrHide);
  return block ? Lesson::Of(block) : Lesson::PaletteWay(ShowOrHide);
}

}  // namespace

void SharedSteps::AddBlocks(std::vector<TourStep>& steps) {
  steps.push_back({.line = "tut_pc_29_events",
                   .icon = "bolt",
                   .hud = [] { return TourTargets::Ui({"ToolRail/Events"}); },
                   .guard = true,
                   .done = &CommandsManager::EditorShown,
                   .skipIf = [] { return QueltEditPresenter::IsEditing() || !CommandsManager::MayOpen(); },
                   .onSkip = &GiveUp});
  // Two steps for one block: this one is over when the palette shows it, the next when it lies on
  // the page.
  steps.push_back(OnPage(
      "tut_pc_29b_triggers", "touch_app", [] { return Lesson::PaletteWay(OnPress); }, {},
      [] { return Lesson::PaletteShows(OnPress); }));
  steps.push_back(OnPage(
      "tut_pc_30_when", "touch_app", [] { return Lesson::PaletteWay(OnPress); }, &Lesson::Page,
      [] { return Lesson::OnPage(OnPress) != nullptr; }));
  // The block is looked up anew at each question instead of being kept, because they may delete it
  // and drag in another.
  steps.push_back(OnPage(
      "tut_pc_30b_switch", "touch_app", [] { return Lesson::PickWay(Lesson::OnPage(OnPress), ItsSwitch); },
      &Lesson::OpenList, [] { return Lesson::Picked(Lesson::OnPage(OnPress), ItsSwitch); }));
  // A block that is already on the page will do too, whatever the palette shows by then.
  steps.push_back(OnPage(
      "tut_pc_30c_look", "visibility", [] { return Lesson::PaletteWay(ShowOrHide); }, {},
      [] { return Lesson::PaletteShows(ShowOrHide) || Lesson::OnPage(ShowOrHide); }));
  // Lying on the page is not enough here: the second block must be below the first, or the press
  // wouldn't lead to it.
  steps.push_back(OnPage("tut_pc_31_then", "visibility", &WayToSecond, &Lesson::Page,
                         [] { return Lesson::Below(Lesson::OnPage(ShowOrHide), Lesson::OnPage(OnPress)); }));
  steps.push_back(OnPage(
      "tut_pc_31b_lamp", "visibility", [] { return Lesson::PickWay(Lesson::OnPage(ShowOrHide), ItsLamp); },
      &Lesson::OpenList, [] { return Lesson::Picked(Lesson::OnPage(ShowOrHide), ItsLamp); }));
  // Over as soon as the page is executing, however it was started.
  steps.push_back(InEditor("tut_pc_32_run", "play_arrow", [] { return EditorButton("Play"); }, &PageRuns));
  steps.push_back(InEditor("tut_pc_32b_close", "close", [] { return EditorButton("Close"); }, &EditorClosed));

  // Their script answers the switch; if there is none, the switch does it itself.
  TourStep press = SharedSteps::Lamp("tut_pc_33_try");
  // This replaces any enter that the shared step brought along. Closing the editor comes first, so
  // that the switch can be reached, and SelfToggle makes the lamp step possible even for those who
  // skipped the script.
  press.enter = [] {
    GiveUp();
    QueltTourSwitch::SelfToggle = true;
  };
  steps.push_back(std::move(press));
}

}  // namespace Quelt::Tutorial
