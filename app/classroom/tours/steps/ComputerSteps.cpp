// What a newcomer with a mouse and a keyboard is shown on the island.
#include "app/classroom/props/SittingBtn.h"
#include "app/classroom/tours/LanternPost.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "engine/input/Keyboard.h"

namespace Quelt::Tutorial {

namespace {

using Targets = TourTargets;

KeyCap Letter(Key key) { return KeyCap::Key(Keyboard::Label(key)); }
KeyCap Word(const char* key) { return KeyCap::Key(key, true); }
KeyCap Or() { return KeyCap::Key("tutorial.ui.or"); }
KeyCap Mouse(const char* key) { return KeyCap::Both("mouse", key); }

bool Sits() { return SittingBtn::Instance && SittingBtn::Instance->isSitting(); }
// Does nothing for somebody who stands already, so both the skip and the key may call it.
void StandUp() {
  if (Sits()) SittingBtn::Instance->OnClickBtn();
}
bool OwnEyes() { return CameraManager::Instance && CameraManager::Instance->isFps; }
bool PointerIsFree() { return QueltPointerMode::FreeCursor(); }

}  // namespace

// The pointer is free by default, and the right button turns the view.
void SharedSteps::AddMoving(TourLearner& learner, std::vector<TourStep>& steps) {
  // Read once, while the steps are put together: a pointer mode that changes later doesn't change
  // this line or its keys.
  const bool drags = PointerIsFree();
  // Entering clears the sum, each tick adds to it, and the step is over beyond 100 degrees in
  // total, to and fro included. The learner is captured by reference here and below, so it must
  // outlive the steps.
  steps.push_back({.line = drags ? "tut_pc_01_drag" : "tut_pc_01_look",
                   .icon = "mouse",
                   .keys = {Mouse(drags ? "tutorial.ui.rightClick" : "tutorial.ui.mouse")},
                   .done = [&learner] { return learner.HasLooked(); },
                   .enter = [&learner] { learner.BeginLooking(); },
                   .tick = [&learner](float) { learner.Look(); }});
  // The beacon and the test name the same anchor; whoever changes one must change the other, or
  // people are sent to a place that doesn't count.
  steps.push_back({.line = "tut_pc_02_walk",
                   .icon = "directions_walk",
                   .keys = {SharedSteps::WalkKeys(), Or(), KeyCap::Both("arrow_forward", "tutorial.ui.arrows")},
                   .beacon = "Ring1",
                   .done = [] { return TourLearner::Near("Ring1", 1.6f); },
                   .walking = true});
  // Ring2 gives them somewhere to run, but arriving isn't asked for: 1.2 seconds of running in
  // total are, even in several goes.
  steps.push_back({.line = "tut_pc_03_run",
                   .icon = "directions_run",
                   .keys = {Word("tutorial.ui.shift"), KeyCap::Key("+"), Letter(Key::W)},
                   .beacon = "Ring2",
                   .done = [&learner] { return learner.HasRun(); },
                   .walking = true,
                   .enter = [&learner] { learner.BeginRunning(); },
                   .tick = [&learner](float seconds) { learner.Watch(seconds); }});
  TourStep jump = SharedSteps::Jump("tut_pc_04_jump");
  jump.keys = {Word("tutorial.ui.space")};
  steps.push_back(std::move(jump));
  // The state of the camera counts, not the wheel: whoever sees through their own eyes already has
  // reached the goal.
  steps.push_back(
      {.line = "tut_pc_05_zoom_in", .icon = "mouse", .keys = {Mouse("tutorial.ui.wheel")}, .done = &OwnEyes});
  // OwnEyes is also false without a camera manager, so its absence must be ruled out separately,
  // or this would hold with no camera to ask.
  const auto fromBehind = [] { return CameraManager::Instance && !OwnEyes(); };
  steps.push_back({.line = "tut_pc_06_zoom_out",
                   .icon = "mouse",
                   .keys = {Mouse("tutorial.ui.wheel")},
                   .done = fromBehind,
                   .skipIf = fromBehind});
}

// Sitting and standing up, opening and closing the picture, taking and putting down the lantern
// come in pairs. The second of each pair is skipped if the state that the first should bring about
// isn't there, so skipping the first takes the second along.
void SharedSteps::AddThings(std::vector<TourStep>& steps) {
  steps.push_back({.line = "tut_pc_07_sit",
                   .icon = "chair",
                   .keys = {Letter(Key::E), Or(), Mouse("tutorial.ui.click")},
                   .beacon = "Chair",
                   .done = &Sits,
                   .walking = true});
  // The chair shows its prompt only to who sees it, and they may look elsewhere.
  steps.push_back({.line = "tut_pc_08_stand",
                   .icon = "chair",
                   .keys = {Letter(Key::E)},
                   .done = [] { return !Sits(); },
                   .skipIf = [] { return !Sits(); },
                   .onSkip = &StandUp,
                   .tick =
                       [](float) {
                         // While something has the focus the key is left to it, so that one press
                         // isn't answered twice.
                         if (Keyboard::WentDown(Key::E) && !QueltInteractable::Focused()) StandUp();
                       }});
  // The offset puts the beacon 1.75 below the anchor and 1.6 along z from it, away from the
  // picture itself.
  steps.push_back({.line = "tut_pc_09_enlarge",
                   .icon = "image",
                   .keys = {Letter(Key::E)},
                   .beacon = "Painting",
                   .beaconOffset = {0, -1.75f, 1.6f},
                   .done = &ViewImageOnClickManager::IsOpen,
                   .walking = true});
  // The button and the window are both found by "Head/Close", so they vanish together when the
  // viewer closes. Skipping closes it as well, or it would still be open during the next steps.
  steps.push_back({.line = "tut_pc_10_viewer",
                   .icon = "image",
                   .keys = {Mouse("tutorial.ui.wheel"), KeyCap::Both("close", "tutorial.ui.click")},
                   .hud = [] { return Targets::Ui({"Head/Close"}); },
                   .avoid = [] { return Targets::One(Targets::ViewerWindow()); },
                   .done = [] { return !ViewImageOnClickManager::IsOpen(); },
                   .skipIf = [] { return !ViewImageOnClickManager::IsOpen(); },
                   .onSkip = &Targets::CloseViewer});
  // Over as soon as the lantern is in hand, wherever they took it from; the table is just where
  // the beacon stands.
  steps.push_back({.line = "tut_pc_11_pickup",
                   .icon = "front_hand",
                   .keys = {Letter(Key::E)},
                   .beacon = "LanternTable",
                   .done = &TourLearner::LanternHeld,
                   .walking = true});
  // Things are put down on what stands there: otherwise this one would land beside it.
  steps.push_back({.line = "tut_pc_12_drop",
                   .icon = "front_hand",
                   .keys = {Letter(Key::E)},
                   .beacon = "Stand",
                   .beaconRadius = 0.7f,
                   .done = &TourLearner::LanternOnStand,
                   .skipIf = [] { return !TourLearner::LanternHeld(); },
                   .walking = true,
                   .enter = [] { QueltFlatGrab::Arranging = true; },
                   .exit = [] { QueltFlatGrab::Arranging = false; },
                   .tick = [](float) { LanternPost::HearTouch(); }});
}

void SharedSteps::AddTalking(TourLearner& learner, std::vector<TourStep>& steps) {
  // Needs both a free cursor and a place within 4 metres of the spot. Where the pointer is free by
  // default there is nothing to learn here.
  steps.push_back({.line = "tut_pc_13_cursor",
                   .icon = "mouse",
                   .keys = {Word("tutorial.ui.tab")},
                   .beacon = "HudSpot",
                   .done = [] { return QueltPointerMode::IsCursorFree() && TourLearner::Near("HudSpot", 4); },
                   .skipIf = &PointerIsFree,
                   .walking = true});
  steps.push_back(SharedSteps::MicrophonePick(learner, "tut_pc_14a_micpick"));
  // Both buttons are named because Ui returns just those that are shown, so the light falls on
  // whichever is there. The voice status decides, and without a microphone the step is left out.
  steps.push_back({.line = "tut_pc_14_mic",
                   .icon = "mic",
                   .hud = [] { return Targets::Ui({"QueltHud/TopBar/Unmute", "QueltHud/TopBar/Mute"}); },
                   .guard = true,
                   .done =
                       [] {
                         const auto* voice = PhotonRecorderManager::Instance.Get();
                         return voice && voice->GetVoiceStatus();
                       },
                   .skipIf = [] { return TourLearner::Microphones() == 0; }});
  const auto chat = [] { return Targets::One(Targets::ChatPanel()); };
  // Runs in two stages. While the chat is closed, the button in the rail is shown and the guard
  // holds; once it is open, the panel takes over and the guard is lifted, so that they can write.
  // The count starts from 0 on entering, so earlier messages don't end the step, nor do those of
  // others. It relies on the learner listening already.
  steps.push_back({.line = "tut_pc_15_chat",
                   .icon = "forum",
                   .keys = {Mouse("tutorial.ui.click"), Word("tutorial.ui.enter")},  // one opens it, the other sends
                   .hud = [chat] { return Targets::ChatOpen() ? chat() : Targets::Ui({"ToolRail/Chat"}); },
                   .allow = chat,
                   .avoid = chat,
                   .guard = true,
                   .guardIf = [] { return !Targets::ChatOpen(); },
                   .done = [&learner] { return learner.myMessages > 0; },
                   .enter = [&learner] { learner.myMessages = 0; },
                   .exit = &Targets::CloseChat});
}

// The order matters: editing has to come before the blocks, because the first block step is
// skipped while somebody still edits, and the last editing step is the one that leaves that mode.
// The gate comes at the very end.
std::vector<TourStep> SharedSteps::Computer(TourLearner& learner) {
  std::vector<TourStep> steps;
  AddMoving(learner, steps);
  AddThings(steps);
  AddTalking(learner, steps);
  AddButtons(learner, steps);
  AddEditing(steps);
  AddBlocks(steps);
  steps.push_back(Gate());
  return steps;
}

}  // namespace Quelt::Tutorial
