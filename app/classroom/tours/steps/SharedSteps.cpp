/*
 * Builds the steps that several devices have in common, as descriptions whose callbacks are run
 * later by whoever plays the tour. Progress is kept in the learner: entering a step clears it,
 * ticks or events set it, and the test for done reads it. What a step points at is looked up on
 * each call, so it can move from a button to the panel that the button opens. Where entering
 * changes something outside, such as a listener or the height of jumps, leaving takes it back.
 */
#include "app/classroom/tours/steps/SharedSteps.h"

#include "app/classroom/tours/QueltTourSwitch.h"
#include "app/classroom/tours/TourTargets.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/voice/QueltMicrophone.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/scene/Clock.h"

namespace Quelt::Tutorial {

using Targets = TourTargets;
using UI::QueltSettingsPanel;

namespace {

bool SettingsClosed() { return !QueltSettingsPanel::IsOpen(); }
TourStep::Boxes SettingsCard() { return Targets::One(Targets::Under("QueltSettings", "Card")); }
TourStep::Boxes SettingsButton() { return Targets::Ui({"QueltHud/TopBar/Settings"}); }

// Opening and closing the list counts as a choice, also of the microphone that was chosen.
void WatchMicrophones(TourLearner& learner) {
  // If the row isn't found there is no list either, and nothing changes. An open list sets the
  // first flag; a later tick that finds it closed sets the second, which ends the step.
  const Box* row = Targets::Under("QueltSettings", "Microphone");
  const DropDown* list = row ? row->node().Below<DropDown>() : nullptr;
  if (!list) return;
  if (list->isOpen())
    learner.microphonesSeen = true;
  else if (learner.microphonesSeen)
    learner.microphoneChosen = true;
}

}  // namespace

// Two ways lead to a choice: the event of a changed microphone, and the tick that watches the list
// open and close. The guard is decided once, when the step is built, and stays off in a headset.
// With fewer than two microphones there is nothing to choose, so the step can be skipped.
TourStep SharedSteps::MicrophonePick(TourLearner& learner, std::string line) {
  return {.line = std::move(line),
          .icon = "mic",
          .hud =
              [] {
                return SettingsClosed() ? SettingsButton()
                                        : Targets::One(Targets::Under("QueltSettings", "Microphone"));
              },
          .avoid = &SettingsCard,
          .guard = !DeviceManager::IsHeadset(),
          .guardIf = &SettingsClosed,
          .done = [&learner] { return learner.microphoneChosen; },
          .skipIf = [] { return TourLearner::Microphones() < 2; },
          .enter =
              [&learner] {
                // Cleared before listening, so that a choice from an earlier run doesn't end the
                // step at once.
                learner.microphonesSeen = learner.microphoneChosen = false;
                UI::QueltMicrophone::Changed->Listen(&learner, &TourLearner::ChooseMicrophone);
              },
          .exit =
              [&learner] {
                // Pairs with Listen under the same key; without it the event would keep calling a
                // learner whose step is over.
                UI::QueltMicrophone::Changed->Stop(&learner);
                QueltSettingsPanel::Close();
              },
          .tick = [&learner](float) { WatchMicrophones(learner); },
          .tiles = {"Settings"}};
}

// Once the wheel of reactions is open, the card leaves the first one in sight.
void SharedSteps::AddButtons(TourLearner& learner, std::vector<TourStep>& steps) {
  const auto wave = [] { return Targets::Ui({"Reactions/Wave"}); };
  steps.push_back({.line = "tut_all_wave",
                   .icon = "waving_hand",
                   .hud =
                       [wave] {
                         // With the wheel open nothing is pointed at, and the first reaction is
                         // instead kept free of the card. Before that the pointer goes to the
                         // button for reactions, or to the tools if that button can't be found.
                         if (!wave().empty()) return TourStep::Boxes{};
                         Box* reactions = Targets::FindUi("Animations");
                         return reactions ? Targets::One(reactions) : Targets::Ui({"ToolRail/Tools"});
                       },
                   .avoid = wave,
                   .done = [&learner] { return learner.reactions > 0; },
                   .enter = [&learner] { learner.reactions = 0; }});
  steps.push_back({.line = "tut_all_start_home",
                   .icon = "my_location",
                   .hud =
                       [&learner] {
                         // The pointer rests on the first button for half the spoken length, but
                         // at least 1.6: a length of 5 gives 2.5, a length of 2 gives 1.6. After
                         // that it moves to the second.
                         const bool first = learner.Since() <= std::max(learner.spoken() / 2, 1.6f);
                         return Targets::Ui({first ? "QueltHud/TopBar/ResetPosition" : "QueltHud/TopBar/Home"});
                       },
                   .afterVoice = true});
  // Opening alone isn't enough: the panel must have been seen open and be closed again. The
  // pointer leads from the button that opens it to the one that finishes.
  steps.push_back(
      {.line = "tut_all_settings",
       .icon = "settings",
       .hud =
           [] { return SettingsClosed() ? SettingsButton() : Targets::One(Targets::Under("QueltSettings", "Done")); },
       // Whoever reads slowly tries only now what the step before has shown.
       .allow = [] { return Targets::Ui({"QueltHud/TopBar/ResetPosition"}); },
       .avoid = &SettingsCard,
       .guard = true,
       .guardIf = &SettingsClosed,
       .done = [&learner] { return learner.settingsOpenedAt >= 0 && SettingsClosed(); },
       .enter = [&learner] { learner.settingsOpenedAt = -1; },
       .onSkip = &QueltSettingsPanel::Close,
       .tick =
           [&learner](float) {
             // -1 stands for not opened yet, so only the first tick with an open panel sets the
             // time and later ones leave it.
             if (!SettingsClosed() && learner.settingsOpenedAt < 0) learner.settingsOpenedAt = Clock::RealTime();
           }});
}

// Asks the keyboard for the labels and joins them with spaces into one cap, such as "W A S D".
KeyCap SharedSteps::WalkKeys() {
  std::string keys;
  for (const Key key : {Key::W, Key::A, Key::S, Key::D}) keys += (keys.empty() ? "" : " ") + Keyboard::Label(key);
  return KeyCap::Key(keys, true);
}

// It is higher than people usually jump.
TourStep SharedSteps::Jump(std::string line) {
  // The higher jump is switched on for this step and off on leaving; without the second call it
  // would last for the rest of the tour.
  return {.line = std::move(line),
          .icon = "arrow_upward",
          .beacon = "Platform",
          .done = &TourLearner::OnPodium,
          .walking = true,
          .enter = [] { TourLearner::JumpHigher(true); },
          .exit = [] { TourLearner::JumpHigher(false); }};
}

// A lamp that already shines makes the step skippable. Skipping it in the dark lights the lamp,
// and the test comes first because a toggle would put out one that is lit.
TourStep SharedSteps::Lamp(std::string line) {
  return {.line = std::move(line),
          .icon = "touch_app",
          .beacon = "Switch",
          .beaconRadius = 0.7f,
          .done = &TourLearner::LampShown,
          .skipIf = &TourLearner::LampShown,
          .walking = true,
          .onSkip = [] {
            if (!TourLearner::LampShown()) QueltTourSwitch::ToggleLamp();
          }};
}

// Done at 2.2 from the gate although the ring has a radius of 1.6, so someone 2 away has arrived
// before stepping into it.
TourStep SharedSteps::Gate() {
  return {.line = "tut_all_finish",
          .icon = "celebration",
          .beacon = "Gate",
          .beaconRadius = 1.6f,
          .done = [] { return TourLearner::Near("Gate", 2.2f); },
          .walking = true};
}

}  // namespace Quelt::Tutorial
