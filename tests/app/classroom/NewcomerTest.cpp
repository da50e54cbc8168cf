// Newcomers take the island's tour by doing what its cards say, with the hands that they have.
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/classroom/tours/steps/SharedSteps.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/together/chat/ChatManager.h"
#include "base/AlongGround.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Tutorial;

namespace {

struct Newcomer {
  Visitor& who;
  const Own<TourLearner> learner = Make<TourLearner>();
  std::vector<TourStep> steps;
  explicit Newcomer(Visitor& visitor) : who(visitor) {}
  virtual ~Newcomer() = default;

  virtual float Heading() { return CameraOrbit::Current()->xDeg; }
  virtual void TurnBy(float degrees) = 0;  // about so far
  virtual void Go(double seconds, bool runs) = 0;
  virtual void GoAndJump() = 0;
  virtual void Use(Vector3 at) = 0;                // what is offered there
  virtual bool Does(const std::string& line) = 0;  // what only these hands do; false: to go there, and use it

  static std::string Line() { return *QueltWorldTour::CurrentLine; }
  bool Leaves(const std::string& line, double seconds) {
    return who.Until([&] { return Line() != line; }, seconds);
  }
  void Enter() {
    QueltWorldTourEntry::Enter();
    ASSERT_TRUE(who.Arrive() && who.Appear() && who.Until([] { return !Line().empty(); }));
    steps = QueltWorldTour::Steps(*learner);
  }
  void TurnTo(Vector3 place) {
    for (int i = 0; i < 60; ++i) {
      const Vector3 way = place - MyFeet().value_or(place);
      const float aside = std::remainder(std::atan2(way.x, way.z) / ToRadians - Heading(), 360.0f);
      if (std::abs(aside) < 4) return;
      TurnBy(aside);
    }
  }
  void GoTo(const std::string& line, Vector3 place, float near, bool runs = false) {
    for (int i = 0; i < 60 && FlatDistance(*MyFeet(), place) > near && Line() == line; ++i) {
      TurnTo(place);
      Go(std::min(0.6, 0.1 + FlatDistance(*MyFeet(), place) / 5), runs);
    }
  }
  void PressLit(const TourStep& step) {
    const TourStep::Boxes lit = step.hud ? step.hud() : TourStep::Boxes{};
    if (!lit.empty()) Press(who.stage.Reach(lit.front()->node()));
  }
  virtual void Press(Vector2 at) { who.stage.ClickAt(at); }

  void TakeStep(const TourStep& step) {
    const std::string line = step.line;
    who.Run(0.7);
    const auto anchor = TourIsland::Anchor(step.beacon);
    if (Does(line)) return;
    if (line.ends_with("_jump")) {
      for (int i = 0; i < 10 && Line() == line; ++i) {
        TurnTo(anchor->position);
        GoAndJump();
      }
    } else if (anchor) {
      // People stop before what they use, and look at it.
      const bool uses = !line.ends_with("_walk") && !line.ends_with("_run") && !line.ends_with("_finish");
      GoTo(line, anchor->position + step.beaconOffset, uses && step.beaconOffset == Vector3{} ? 1.2f : 0.5f,
           line.ends_with("_run"));
      for (int i = 0; i < 3 && uses && Line() == line; ++i) {
        TurnTo(anchor->position);
        who.Run(0.7);
        Use(anchor->position);
        Leaves(line, 3);
      }
    } else if (!step.afterVoice) {
      for (int i = 0; i < 4 && Line() == line; ++i) {
        PressLit(step);
        Leaves(line, 2);
      }
    }
  }
  void TakeAll(std::string_view last) {
    for (int count = 0; count < 60 && Line() != last && who.In("GeneralScene"); ++count) {
      const std::string line = Line();
      const auto step = std::ranges::find(steps, line, &TourStep::line);
      ASSERT_NE(step, steps.end()) << line;
      TakeStep(*step);
      const Vector3 feet = MyFeet().value_or(Vector3{});
      if (Leaves(line, 8)) continue;
      ADD_FAILURE() << line << " isn't over; they stand at " << feet.x << " " << feet.y << " " << feet.z;
      Scenes::Find("QueltWorldTour")->Get<QueltWorldTour>()->OnSkipStep();
      Leaves(line, 8);
    }
  }
  void SayHello(const TourStep& step) {
    PressLit(step);
    who.Run(1);
    if (DeviceManager::IsMobile()) Press(who.stage.Reach(ChatManager::Card()->Below<TextField>()->node()));
    who.stage.Type("Hello");
    who.stage.Press(Key::Enter);
  }
  const TourStep& Now() { return *std::ranges::find(steps, Line(), &TourStep::line); }
  bool DoesWithButtons(const std::string& line) {
    if (line.ends_with("_chat")) {
      SayHello(Now());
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

struct WithMouse final : Newcomer {
  using Newcomer::Newcomer;
  void TurnBy(float degrees) override {
    const Vector2 middle = Screen::Size() / 2;
    who.stage.MoveMouse(middle);
    who.stage.HoldMouse(true, Mouse::RightButton);
    who.Run(0.03);
    who.stage.MoveMouse(middle + Vector2{std::clamp(degrees * 3, -500.0f, 500.0f), 0});
    who.Run(0.05);
    who.stage.HoldMouse(false, Mouse::RightButton);
  }
  void Go(double seconds, bool runs) override {
    who.stage.Hold(Key::LeftShift, runs);
    who.stage.Hold(Key::W);
    who.Run(seconds);
    who.stage.Hold(Key::W, false);
    who.stage.Hold(Key::LeftShift, false);
  }
  void GoAndJump() override {
    who.stage.Hold(Key::W);
    who.Run(0.5);
    who.stage.Press(Key::Space);
    who.Run(0.7);
    who.stage.Hold(Key::W, false);
  }
  void Use(Vector3) override { who.stage.Press(Key::E); }
  bool Does(const std::string& line) override {
    if (line == "tut_pc_01_drag") {
      for (int i = 0; i < 20 && Line() == line; ++i) TurnBy(i % 4 < 2 ? 60 : -60);
    } else if (line == "tut_pc_05_zoom_in" || line == "tut_pc_06_zoom_out") {
      who.stage.MoveMouse(Screen::Size() / 2);
      for (int i = 0; i < 40 && Line() == line; ++i) {
        who.stage.Scroll(line == "tut_pc_05_zoom_in" ? 1 : -1);
        who.Run(0.1);
      }
    } else if (line == "tut_pc_08_stand") {
      who.Run(2);
      who.stage.Press(Key::E);
    } else {
      return DoesWithButtons(line);
    }
    return true;
  }
};

struct WithFingers final : Newcomer {
  using Newcomer::Newcomer;
  void TurnBy(float degrees) override {
    const Vector2 middle = Screen::Size() * 0.5f - Vector2{0, 60};
    who.stage.Touch(middle);
    who.Run(0.05);
    for (int i = 1; i <= 4; ++i) {
      who.stage.Touch(middle + Vector2{std::clamp(degrees * 2, -300.0f, 300.0f) * static_cast<float>(i) / 4, 0});
      who.Run(0.03);
    }
    who.stage.LiftFinger();
    who.Run(0.05);
  }
  void Push(double seconds) {
    const Vector2 stick = who.stage.Reach("JoystickCanvas/Move");
    who.stage.Touch(stick);
    who.Run(0.03);
    who.stage.Touch(stick + Vector2{0, 70});
    who.Run(seconds);
  }
  void Go(double seconds, bool runs) override {
    if (runs && !PlayerMovement::Instance()->isRunning) who.stage.Tap("JoystickCanvas/Run");
    Push(seconds);
    who.stage.LiftFinger();
    who.Run(0.05);
  }
  void GoAndJump() override {
    Push(0.5);
    const Vector2 jump = who.stage.Aim(who.stage.Find("JoystickCanvas/Jump"));
    who.stage.Touch(jump, 1);
    who.Run(0.05);
    who.stage.LiftFinger(1);
    who.Run(0.7);
    who.stage.LiftFinger();
  }
  void Press(Vector2 at) override { who.stage.Tap(at); }
  void Use(Vector3 at) override {
    const QueltInteractable* offered = QueltInteractable::Focused();
    // A seat beside the table is offered as well. Whoever wants the lantern taps that.
    const bool isMeant = offered && (offered->about != QueltInteractable::About::Seat || Line().ends_with("_sit"));
    Node* prompt = isMeant ? offered->PromptTransform() : nullptr;
    if (prompt) return who.stage.Tap(who.stage.Aim(*prompt));
    const Node* lantern = &TourIsland::Piece("TUT_Lantern")->node();
    const Vector3 thing = Line().ends_with("_pickup") ? QueltSight::DrawnArea(lantern).center() : at + Up * 0.6f;
    const Vector3 pixel = Camera::Main()->ToScreen(thing);
    who.stage.Tap({pixel.x, pixel.y});
  }
  bool Does(const std::string& line) override {
    if (line == "tut_mob_01_look") {
      for (int i = 0; i < 20 && Line() == line; ++i) TurnBy(i % 4 < 2 ? 60 : -60);
    } else if (line == "tut_mob_05_zoom_in" || line == "tut_mob_06_zoom_out") {
      const Vector2 middle = Screen::Size() / 2 - Vector2{0, 60};
      for (int i = 0; i < 12 && Line() == line; ++i) {
        for (int far = 0; far <= 10; ++far) {
          const float apart = 20 + 16 * static_cast<float>(line == "tut_mob_05_zoom_in" ? far : 10 - far);
          who.stage.Touch(middle - Vector2{apart, 0}, 0);
          who.stage.Touch(middle + Vector2{apart, 0}, 1);
          who.Run(0.03);
        }
        who.stage.LiftFinger(0);
        who.stage.LiftFinger(1);
        who.Run(0.1);
      }
    } else if (line == "tut_mob_08_stand") {
      who.Run(2);
      Use(*MyFeet());
    } else {
      return DoesWithButtons(line);
    }
    return true;
  }
};

TEST(NewcomerTest, TakesTheTourWithAMouse) {
  Visitor mila;
  WithMouse newcomer(mila);
  newcomer.Enter();
  if (!testing::Test::HasFatalFailure()) newcomer.TakeAll("tut_pc_19_edit");
}

TEST(NewcomerTest, TakesTheTourWithFingers) {
  const OrderedDevice phone(DeviceManager::MOBILE);
  Visitor mila;
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  Screen::Set({1200, 540});
  WithFingers newcomer(mila);
  newcomer.Enter();
  if (!testing::Test::HasFatalFailure()) newcomer.TakeAll("tut_mob_11_pickup");
}

}  // namespace
