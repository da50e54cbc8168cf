/*
 * Takes the tour card by card, as somebody would who reads them. TakeAll finds the step of the
 * line that is shown, and TakeStep carries it out: by what these hands do specially, else by
 * jumping, walking and using at its anchor, else by pressing what is lit. Derived types supply the
 * hands. Enter has to run first, as it fills the steps. An action may end its step at any moment,
 * so walking and pressing check the line again, and tries are counted so that a stuck step can't
 * hang the test.
 */
#pragma once
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/MyFeet.h"
#include "app/together/chat/ChatManager.h"
#include "base/AlongGround.h"
#include "engine/interface/controls/TextField.h"
#include "engine/sound/Microphone.h"
#include "tests/support/app/OnIsland.h"

// Somebody who takes the island's tour by doing what its cards say. Their hands say how they walk, turn and press.
struct Newcomer : OnIsland {
  using Tour = Quelt::Tutorial::QueltWorldTour;
  using Island = Quelt::Tutorial::TourIsland;
  using Step = Quelt::Tutorial::TourStep;

  const Own<Quelt::Tutorial::TourLearner> learner = Make<Quelt::Tutorial::TourLearner>();
  std::vector<Step> steps;
  explicit Newcomer(Visitor& visitor) : OnIsland{visitor} {}
  virtual ~Newcomer() = default;

  virtual float Heading() = 0;
  virtual void TurnBy(float degrees) = 0;  // about so far
  virtual void Go(double seconds, bool runs) = 0;
  virtual void GoAndJump() = 0;
  virtual void Use(Vector3 at) = 0;                // what is offered there
  virtual bool Does(const std::string& line) = 0;  // what only these hands do; false: to go there, and use it
  virtual void Press(Vector2 at) { who.stage.ClickAt(at); }

  bool Leaves(const std::string& line, double seconds) {
    return who.Until([&] { return Line() != line; }, seconds);
  }
  // The line shown has to be one of the steps, since the end of the list has nothing to refer to.
  const Step& Now() { return *std::ranges::find(steps, Line(), &Step::line); }

  void Enter() {
    // They have to be there before the tour asks for a microphone, as its card has "Webcam" picked
    // from the list.
    for (const char* name : {"Desk", "Webcam"}) Microphones::Play(name, std::vector<float>(10), 48000);
    OnIsland::Enter();
    steps = Tour::Steps(*learner);
  }
  void TurnTo(Vector3 place) {
    for (int i = 0; i < 60 && MyFeet(); ++i) {  // the last light leads home
      const Vector3 way = place - *MyFeet();
      // Zero degrees looks along z and 90 along x. The remainder picks the shorter way round: from
      // a heading of 350 to a place at 10 it gives 20, not -340.
      const float aside = std::remainder(std::atan2(way.x, way.z) / ToRadians - Heading(), 360.0f);
      if (std::abs(aside) < 4) return;
      TurnBy(aside);
    }
  }
  void GoTo(const std::string& line, Vector3 place, float near, bool runs = false) {
    // Without feet the distance counts as zero, which ends the walk.
    const auto away = [&] { return FlatDistance(MyFeet().value_or(place), place); };
    for (int i = 0; i < 60 && away() > near && Line() == line; ++i) {
      TurnTo(place);
      if (Line() != line) return;
      // Strides shorten near the goal so as not to overshoot: 0.3 seconds from a distance of 1,
      // and 0.6 from 2.5 on.
      Go(std::min(0.6, 0.1 + away() / 5), runs);
    }
  }
  void PressLit(const Step& step) {
    const Step::Boxes lit = step.hud ? step.hud() : Step::Boxes{};
    if (!lit.empty()) Press(who.stage.Reach(lit.front()->node()));
  }
  void PressLitUntilDone(const Step& step) {
    for (int i = 0; i < 6 && Line() == step.line; ++i) {
      // One press may come too early or only open something, so the lit box is asked for anew each
      // time.
      PressLit(step);
      Leaves(step.line, 2);
    }
  }

  void TakeStep(const Step& step) {
    const std::string line = step.line;
    who.Run(0.7);
    const auto anchor = Island::Anchor(step.beacon);
    // The hands come first. If they took the step, nothing below runs, and TakeAll waits for the
    // line to change.
    if (Does(line)) return;
    if (line.ends_with("_jump")) {
      for (int i = 0; i < 10 && Line() == line; ++i) {
        TurnTo(anchor->position);
        GoAndJump();
      }
    } else if (anchor) {
      // People stop before what they use, and look at it.
      const bool uses = !line.ends_with("_walk") && !line.ends_with("_run") && !line.ends_with("_finish");
      // An offset already names the spot to stand on, so they go within 0.5 of it. Without one
      // they stop 1.2 before the thing they use.
      GoTo(line, anchor->position + step.beaconOffset, uses && step.beaconOffset == Vector3{} ? 1.2f : 0.5f,
           line.ends_with("_run"));
      for (int i = 0; i < 3 && uses && Line() == line; ++i) {
        TurnTo(anchor->position);
        who.Run(0.7);
        Use(anchor->position);
        Leaves(line, 3);
      }
    } else if (!step.afterVoice) {
      // A step with neither an anchor nor this is left alone, and has to pass by itself while
      // TakeAll waits.
      PressLitUntilDone(step);
    }
  }
  // Until a step begins, or until the tour has led them home.
  void TakeAll(std::string_view last = "") {
    for (int count = 0; count < 60 && Line() != last && who.In("GeneralScene"); ++count) {
      const std::string line = Line();
      const auto step = std::ranges::find(steps, line, &Step::line);
      ASSERT_NE(step, steps.end()) << line;
      TakeStep(*step);
      // Taken before the wait, so the message tells where the step left them.
      const Vector3 feet = MyFeet().value_or(Vector3{});
      if (Leaves(line, 8)) continue;
      ADD_FAILURE() << line << " isn't over; they stand at " << feet.x << " " << feet.y << " " << feet.z;
      // The failure is noted but the tour goes on, so one run can show several stuck steps.
      Skip();
      Leaves(line, 8);
    }
    if (last.empty()) EXPECT_TRUE(who.Until([&] { return who.In("HomeScene"); }, 20));
  }

  // ---- buttons that a mouse and a finger press alike
  void SayHello(const Step& step) {
    PressLit(step);
    who.Run(1);
    // On a phone the field has to be tapped before it takes any typing.
    if (DeviceManager::IsMobile()) Press(who.stage.Reach(ChatManager::Card()->Below<TextField>()->node()));
    who.stage.Type("Hello");
    who.stage.Press(Key::Enter);
  }
  // True means that the buttons were pressed, not that the step is over.
  bool DoesWithButtons(const std::string& line) {
    if (line.ends_with("_chat")) {
      SayHello(Now());
    } else if (line.ends_with("_micpick")) {
      PressLit(Now());
      who.Run(1);
      Press(who.stage.Reach("settings.microphone/Dropdown"));
      who.Run(0.5);
      Press(who.stage.Reach("Item 1: Webcam"));
    } else if (line == "tut_all_wave") {
      PressLit(Now());
      who.Run(1.5);
      Press(who.stage.Reach("Reactions/Wave"));
    } else if (line == "tut_all_settings") {
      PressLit(Now());
      who.Run(1);
      Press(who.stage.Reach("common.done"));
    } else {
      return false;
    }
    return true;
  }
};
