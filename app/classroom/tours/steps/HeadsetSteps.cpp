// What a newcomer in a headset is shown on the island.
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/people/headset/QueltXRMoves.h"
#include "app/people/players/MyFeet.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "base/AlongGround.h"

namespace Quelt::Tutorial {

namespace {

KeyCap WordCap(const char* key) { return KeyCap::Key(key, true); }
// Sitting and standing share these caps, since either button does for both; the step's line tells
// the two apart.
std::vector<KeyCap> SitKeys() {
  return {KeyCap::Key("tutorial.ui.buttonA"), KeyCap::Key("tutorial.ui.or"), KeyCap::Key("tutorial.ui.buttonX")};
}

// Without a rig this answers false, as Crouches does, so the step for standing up counts as done
// and may be skipped, while the step for sitting waits.
bool SitsOnChair() { return QueltXRRig::Current && QueltXRRig::Current->SeatedOnChair(); }
bool Crouches() { return QueltXRRig::Current && QueltXRRig::Current->Moves().Crouched(); }
float Yaw() { return QueltXRRig::Current ? QueltXRRig::Current->Yaw() : 0; }

// It goes with the page that one has closed, or by a press on its cross.
void ShowMenu() {
  // An open menu is left as it stands, so the steps that enter through here can follow one another
  // without showing it anew.
  if (!QueltWristMenu::IsOpen()) QueltWristMenu::Instance->Show(QueltWristMenu::Shown::Front);
}

// The turns and moves that a newcomer has made in this step.
struct Doing {
  // One object serves several steps, and their callbacks hold it through a shared pointer, so it
  // lives on after the list was built. A step resets its own fields on entering, which keeps what
  // was done earlier from counting.
  int turns = 0;
  float yaw = 0;
  Vector3 feet;
  bool teleported = false, crouched = false, menuClosed = false;
};
using SharedDoing = std::shared_ptr<Doing>;

// Turns in steps, and not by turning one's head.
TourStep Turning(const SharedDoing& doing) {
  // Compares the yaw of two successive ticks and counts a sudden change as one turn. Two turns are
  // needed, in either direction.
  return {.line = "tut_vr_02_turn",
          .icon = "refresh",
          .keys = {WordCap("tutorial.ui.rightStick")},
          .done = [doing] { return doing->turns > 1; },
          .enter =
              [doing] {
                // Starting from the present yaw keeps a turn made before this step out of the
                // count.
                doing->turns = 0;
                doing->yaw = Yaw();
              },
          .tick =
              [doing](float) {
                constexpr float Step = 20;  // degrees
                // The remainder brings the difference into -180 to 180 degrees, so crossing north
                // does no harm: from 350 to 20 is -330, which becomes 30 and counts. A head that
                // moves 3 degrees in a frame stays below the step.
                if (std::abs(std::remainder(Yaw() - doing->yaw, 360.0f)) > Step) ++doing->turns;
                // Taken over even when nothing was counted; otherwise a slow turn of the head
                // would add up to more than 20 degrees and pass for a turn of the stick.
                doing->yaw = Yaw();
              }};
}

// Tells a teleport from walking by the distance covered between two ticks. The ring is a mark to
// aim at, and reaching it is not required.
TourStep Teleporting(const SharedDoing& doing) {
  return {.line = "tut_vr_03_teleport",
          .icon = "near_me",
          .keys = {WordCap("tutorial.ui.stickAhead")},
          .beacon = "Ring2",
          .done = [doing] { return doing->teleported; },  // wherever they aimed
          .walking = true,
          .enter =
              [doing] {
                doing->teleported = false;
                doing->feet = MyFeet().value_or(Vector3());
              },
          .tick =
              [doing](float) {
                constexpr float Leap = 1.2f;  // metres, in one frame
                // When the feet are unknown for a frame, the last place stands in for them, so the
                // way is zero and no leap is seen.
                const Vector3 feet = MyFeet().value_or(doing->feet), way = feet - doing->feet;
                // At 72 frames a second, 1.2 metres in a frame would be about 86 metres a second,
                // far beyond any walk. The flag stays set, because the next frame's way is short
                // again.
                if (AlongGround(way).Length() > Leap) doing->teleported = true;
                doing->feet = feet;
              }};
}

// The order matters to the learner: the ways of moving come first, as later steps send people to a
// chair, a painting and a table.
void AddWays(const SharedDoing& doing, std::vector<TourStep>& steps) {
  steps.push_back({.line = "tut_vr_01_walk",
                   .icon = "directions_walk",
                   .keys = {WordCap("tutorial.ui.leftStick")},
                   .beacon = "Ring1",
                   .done = [] { return TourLearner::Near("Ring1", 1.6f); },
                   .walking = true});
  steps.push_back(Turning(doing));
  steps.push_back(Teleporting(doing));
  // The shared step brings the platform and the higher jump but no keys, so the button is filled
  // in here.
  TourStep jump = SharedSteps::Jump("tut_vr_04_jump");
  jump.keys = {KeyCap::Key("tutorial.ui.buttonA")};
  steps.push_back(std::move(jump));
  // Done after crouching and rising again. The tick remembers that a crouch was seen, since at the
  // moment of standing up the rig no longer reports it; entering forgets an earlier crouch.
  steps.push_back({.line = "tut_vr_05_crouch",
                   .icon = "keyboard",
                   .keys = {KeyCap::Key("tutorial.ui.buttonB")},
                   .done = [doing] { return doing->crouched && !Crouches(); },
                   .enter = [doing] { doing->crouched = false; },
                   .tick = [doing](float) { doing->crouched |= Crouches(); }});
}

void AddHandling(std::vector<TourStep>& steps) {
  steps.push_back({.line = "tut_vr_06_sit",
                   .icon = "chair",
                   .keys = SitKeys(),
                   .beacon = "Chair",
                   .done = &SitsOnChair,
                   .walking = true});
  // The same test ends the step and lets it be skipped: whoever passed over the chair without
  // sitting down has nothing to stand up from.
  steps.push_back({.line = "tut_vr_07_stand",
                   .icon = "chair",
                   .keys = SitKeys(),
                   .done = [] { return !SitsOnChair(); },
                   .skipIf = [] { return !SitsOnChair(); }});
  // The offset moves the light from the painting's anchor by -1.75 in y and 1.6 in z, so it
  // doesn't lie at the anchor itself.
  steps.push_back({.line = "tut_vr_08_enlarge",
                   .icon = "image",
                   .keys = {WordCap("tutorial.ui.trigger")},
                   .beacon = "Painting",
                   .beaconOffset = {0, -1.75f, 1.6f},
                   .done = &ViewImageOnClickManager::IsOpen,
                   .walking = true});
  // Counterpart of the step before: it asks for the picture to be closed, and can be skipped if
  // none is open.
  steps.push_back({.line = "tut_vr_09_viewer",
                   .icon = "close",
                   .keys = {WordCap("tutorial.ui.trigger")},
                   .done = [] { return !ViewImageOnClickManager::IsOpen(); },
                   .skipIf = [] { return !ViewImageOnClickManager::IsOpen(); }});
  steps.push_back({.line = "tut_vr_10_grab",
                   .icon = "front_hand",
                   .keys = {WordCap("tutorial.ui.grip")},
                   .beacon = "LanternTable",
                   .done = &TourLearner::LanternHeld,
                   .walking = true});
  // Needs the lantern from the step before; with empty hands there is nothing to place, so it can
  // be skipped.
  steps.push_back({.line = "tut_vr_11_place",
                   .icon = "front_hand",
                   .keys = {WordCap("tutorial.ui.openHand")},
                   .beacon = "Stand",
                   .beaconRadius = 0.7f,
                   .done = &TourLearner::LanternOnStand,
                   .skipIf = [] { return !TourLearner::LanternHeld(); },
                   .walking = true});
  TourStep lamp = SharedSteps::Lamp("tut_vr_12_switch");
  lamp.keys = {WordCap("tutorial.ui.trigger")};
  steps.push_back(std::move(lamp));
}

void AddMenu(TourLearner& learner, const SharedDoing& doing, std::vector<TourStep>& steps) {
  steps.push_back({.line = "tut_vr_13_menu",
                   .icon = "menu",
                   .keys = {WordCap("tutorial.ui.menu")},
                   .beacon = "HudSpot",
                   .done = &QueltWristMenu::IsOpen,
                   .walking = true});
  // Leaving this step closes the settings. The two steps after it therefore enter through
  // ShowMenu, which brings the wrist menu back if it has gone.
  steps.push_back(SharedSteps::MicrophonePick(learner, "tut_vr_14a_micpick"));
  steps.push_back({.line = "tut_vr_14_mic",
                   .icon = "mic",
                   .keys = {WordCap("tutorial.ui.trigger")},
                   .done =
                       [] {
                         // As long as there is no voice manager, the step counts as not done
                         // instead of reading a status from nothing.
                         const auto* voice = PhotonRecorderManager::Instance.Get();
                         return voice && voice->GetVoiceStatus();
                       },
                   .skipIf = [] { return TourLearner::Microphones() == 0; },
                   .enter = &ShowMenu,
                   .tiles = {"mic"}});
  // Nothing has to be tried here, so it has no test of its own and ends with the voice.
  steps.push_back({.line = "tut_vr_15_tiles", .icon = "apps", .afterVoice = true, .enter = &ShowMenu});
  // The menu is usually still open from the tiles, so being open alone would end the step at once.
  // It has to be seen closed first, on entering or in a later tick, and then open again.
  steps.push_back({.line = "tut_vr_16_watch",
                   .icon = "schedule",
                   .keys = {WordCap("tutorial.ui.menuAndWrist")},
                   .done = [doing] { return doing->menuClosed && QueltWristMenu::IsOpen(); },
                   .enter = [doing] { doing->menuClosed = !QueltWristMenu::IsOpen(); },
                   .tick = [doing](float) { doing->menuClosed |= !QueltWristMenu::IsOpen(); }});
}

}  // namespace

// Ways, handling and menu follow the numbers in their lines, and the gate closes the list. The
// learner is captured by reference in the microphone step, whereas the shared record is kept alive
// by the steps themselves.
std::vector<TourStep> SharedSteps::Headset(TourLearner& learner) {
  const SharedDoing doing = std::make_shared<Doing>();
  std::vector<TourStep> steps;
  AddWays(doing, steps);
  AddHandling(steps);
  AddMenu(learner, doing, steps);
  steps.push_back(Gate());
  return steps;
}

}  // namespace Quelt::Tutorial
