// What a newcomer with a phone is shown on the island: the same as with a mouse, in other words.
#include "app/classroom/tours/TourTargets.h"
#include "app/classroom/tours/steps/SharedSteps.h"

namespace Quelt::Tutorial {

namespace {

// Picks the key caps in Caps; None leaves a step without any.
enum class Gesture : uint8_t { None, Tap, Drag, Pinch };

// One row of what changes when a computer step is said to a phone. Its views point at literals, so
// they stay valid when a callback copies them.
struct InTouch {
  // Compared as a whole behind "tut_pc", so "_14_mic" doesn't catch "_14a_micpick".
  std::string_view computer;  // how the step's line ends there
  std::string_view line, icon;
  Gesture finger = Gesture::None;
  // Left empty, the step keeps whatever it pointed at before.
  std::string_view control = {};  // on the screen, beside the sticks or one of them
};

// Both openings for the computer, dragging and looking, become the same phone step. A line without
// a row here goes through unchanged.
constexpr InTouch Differences[] = {
    {"_01_drag", "tut_mob_01_look", "swipe", Gesture::Drag, "Look"},
    {"_01_look", "tut_mob_01_look", "swipe", Gesture::Drag, "Look"},
    {"_02_walk", "tut_mob_02_walk", "directions_walk", Gesture::None, "Move"},
    {"_03_run", "tut_mob_03_run", "directions_run", Gesture::None, "Run"},
    {"_04_jump", "tut_mob_04_jump", "arrow_upward", Gesture::None, "Jump"},
    {"_05_zoom_in", "tut_mob_05_zoom_in", "pinch", Gesture::Pinch},
    {"_06_zoom_out", "tut_mob_06_zoom_out", "pinch", Gesture::Pinch},
    {"_07_sit", "tut_mob_07_sit", "chair", Gesture::Tap},
    {"_08_stand", "tut_mob_08_stand", "chair", Gesture::Tap},
    {"_09_enlarge", "tut_mob_09_enlarge", "image", Gesture::Tap},
    {"_10_viewer", "tut_mob_10_viewer", "pinch", Gesture::Pinch},
    {"_11_pickup", "tut_mob_11_pickup", "front_hand", Gesture::Tap},
    {"_12_drop", "tut_mob_12_drop", "front_hand", Gesture::Tap},
    {"_14a_micpick", "tut_mob_14a_micpick", "mic"},
    {"_14_mic", "tut_mob_14_mic", "mic"},
    {"_15_chat", "tut_mob_15_chat", "forum"},
};

std::vector<KeyCap> Caps(Gesture finger) {
  switch (finger) {
    case Gesture::Tap: return {KeyCap::Both("touch_app", "tutorial.ui.tap")};
    case Gesture::Drag: return {KeyCap::Both("swipe", "tutorial.ui.drag")};
    case Gesture::Pinch: return {KeyCap::Both("pinch", "tutorial.ui.pinch")};
    case Gesture::None: break;
  }
  return {};
}

}  // namespace

// Takes the steps for mouse and keyboard and rewrites them in place, so their tests of what is
// done hold for phones too. The lamp gets its phone line directly and needs no row in the table.
std::vector<TourStep> SharedSteps::Phone(TourLearner& learner) {
  std::vector<TourStep> steps;
  AddMoving(learner, steps);
  AddThings(steps);
  steps.push_back(Lamp("tut_mob_13_switch"));
  AddTalking(learner, steps);
  // Has to name the computer's line, as the steps haven't been rewritten yet.
  std::erase_if(steps, [](const TourStep& step) { return step.line == "tut_pc_13_cursor"; });
  for (TourStep& step : steps) {
    // For example, "tut_pc_03_run" finds "_03_run" and becomes "tut_mob_03_run", with the running
    // icon, no key caps and a pointer at the Run control.
    const auto* other = std::ranges::find_if(
        Differences, [&](const InTouch& one) { return step.line == "tut_pc" + std::string(one.computer); });
    if (other == std::end(Differences)) continue;
    step.line = other->line;
    step.icon = other->icon;
    // Replaced even by an empty list, or the keyboard's caps would stay on the card.
    step.keys = Caps(other->finger);
    // By now the line is the phone's, hence the other prefix.
    if (step.line == "tut_mob_10_viewer") {  // the card stands below the cross, beside the picture
      step.avoid = {};
      step.where = CoachPlacement::Auto;
    }
    // The control is looked up whenever the step asks for it, not while the list is built. The
    // view is copied into the callback, which outlives this loop.
    if (!other->control.empty())
      step.hud = [control = other->control] { return TourTargets::One(TourTargets::Under("JoystickCanvas", control)); };
  }
  AddButtons(learner, steps);
  steps.push_back(Gate());
  return steps;
}

}  // namespace Quelt::Tutorial
