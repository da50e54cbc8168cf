// Newcomers take the island's tour by doing what its cards say, with a mouse or with fingers.
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/BlockView.h"
#include "app/classroom/tours/BlockLesson.h"
#include "app/making/editing/handles/EditGizmoView.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Newcomer.h"
#include "tests/support/app/OrderedDevice.h"

using namespace Quelt::Tutorial;

namespace {

// Drops the depth that ToScreen gives along with the pixel.
Vector2 PixelAt(Vector3 place) {
  const Vector3 at = Camera::Main()->ToScreen(place);
  return {at.x, at.y};
}
// The button sits 0.95 above the place of its piece, so a press at the piece's own place would
// miss it.
Vector3 RedButton() { return TourIsland::Piece("TUT_Switch")->node().position() + Up * 0.95f; }

struct WithMouse final : Newcomer {
  using Newcomer::Newcomer;
  float Heading() override { return CameraOrbit::Current()->xDeg; }
  // Time runs between pressing, moving and letting go, so that these fall into different frames
  // and the way counts as a drag.
  void DragView(Vector2 by) {
    const Vector2 middle = Screen::Size() / 2;
    who.stage.MoveMouse(middle);
    who.stage.HoldMouse(true, Mouse::RightButton);
    who.Run(0.03);
    who.stage.MoveMouse(middle + by);
    who.Run(0.05);
    who.stage.HoldMouse(false, Mouse::RightButton);
  }
  // Three pixels a degree: 60 degrees are 180 pixels. From about 167 degrees on the way is held to
  // 500 pixels, so a wider turn takes more than one call.
  void TurnBy(float degrees) override { DragView({std::clamp(degrees * 3, -500.0f, 500.0f), 0}); }
  void Go(double seconds, bool runs) override {
    who.stage.Hold(Key::LeftShift, runs);
    who.stage.Hold(Key::W);
    who.Run(seconds);
    who.stage.Hold(Key::W, false);
    who.stage.Hold(Key::LeftShift, false);
  }
  // W stays down from the run-up until after the jump, or the leap would lose its way forward.
  void GoAndJump() override {
    who.stage.Hold(Key::W);
    who.Run(0.5);
    who.stage.Press(Key::Space);
    who.Run(0.7);
    who.stage.Hold(Key::W, false);
  }
  // The place isn't needed, as E acts on what is offered. The line about trying the script wants a
  // click on the button itself.
  void Use(Vector3) override {
    if (Line() == "tut_pc_33_try") return who.stage.ClickAt(PixelAt(RedButton()));
    who.stage.Press(Key::E);
  }
  // Tells whether it knew what to do for the line, not whether the card moved on. The loops stop
  // as soon as the line changes and give up after a fixed number of tries.
  bool Does(const std::string& line) override {
    if (line == "tut_pc_01_drag") {
      // Two turns to one side, then two back, so the view sways about where it began.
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
      // The first that knows the line takes it. Writes has to come last, because it claims lines
      // by their order in the alphabet.
      return DoesWithButtons(line) || Builds(line) || Writes(line);
    }
    return true;
  }

  // ---- the cube
  void Fly(bool fast) {
    who.stage.Hold(Key::LeftShift, fast);
    who.stage.Hold(Key::S);
    const Vector2 middle = Screen::Size() / 2;
    who.stage.MoveMouse(middle);
    who.stage.HoldMouse(true, Mouse::RightButton);
    // Moves the mouse from 0 to 60 pixels in steps of 15 while S is held, so that flying and
    // looking round happen together.
    for (int i = 0; i < 5; ++i) {
      who.stage.MoveMouse(middle + Vector2{static_cast<float>(i) * 15, 0});
      who.Run(0.1);
    }
    who.stage.HoldMouse(false, Mouse::RightButton);
    who.stage.Hold(Key::S, false);
    who.stage.Hold(Key::LeftShift, false);
    who.Run(0.1);
  }
  Quelt::Editing::EditGizmoView& Handles() { return *who.stage.Find("EditGizmo").Get<Quelt::Editing::EditGizmoView>(); }
  // Takes hold halfway between where the handle begins and its tip: if it began at 0.4 of the arm,
  // that would be (1 + 0.4) / 2 = 0.7. Then it pulls on by 0.8 of the arm's length on the screen.
  void PullUpwards() {
    const auto points = Handles().ReadPoints();
    const Vector2 tip = points.Tips[1], from = Lerp(points.Centre, tip, (1 + points.From[1]) / 2);
    who.stage.Drag(from, from + (tip - points.Centre) * 0.8f);
  }
  void PullRing() {
    using Quelt::Editing::EditGizmoView;
    const EditGizmoView& handles = Handles();
    // The camera's heading and half a turn more is the side of the ring that faces the viewer.
    // With a heading of 30 the near side is at 210, and the drag goes from 230 to 170.
    const float arm = handles.node().localScale().x, near = Camera::Main()->node().rotation().ToEuler().y + 180;
    const auto at = [&](float degrees) {
      const Vector3 way = Quaternion::Around(Up, near + degrees) * Forward;
      return PixelAt(handles.Origin() + way * (arm * EditGizmoView::RingRadius));
    };
    who.stage.Drag(at(20), at(-40));
  }
  bool Builds(const std::string& line) {
    if (line == "tut_pc_20_fly" || line == "tut_pc_20b_fast") {
      for (int i = 0; i < 10 && Line() == line; ++i) Fly(line == "tut_pc_20b_fast");
    } else if (line == "tut_pc_21_add") {
      PressLitUntilDone(Now());
    } else if (line == "tut_pc_25_undo") {
      who.stage.Press(Key::LeftControl, Key::Z);
    } else if (line == "tut_pc_22_move" || line == "tut_pc_23_rotate" || line == "tut_pc_24_scale") {
      // Chooses the tool first, which brings up the handles used below.
      PressLit(Now());
      who.Run(0.5);
      // The handles are read again at each try, since the last drag may have moved them.
      for (int i = 0; i < 4 && Line() == line; ++i) {
        if (line == "tut_pc_22_move")
          who.stage.Drag(PixelAt(Handles().Origin()), PixelAt(TourIsland::Anchor("Square")->position));
        else
          line == "tut_pc_23_rotate" ? PullRing() : PullUpwards();
        Leaves(line, 2);
      }
    } else {
      return false;
    }
    return true;
  }

  // ---- the first script
  Vector2 LitCorner() {
    who.Until([&] { return !Now().hud().empty(); }, 5);
    who.Run(0.6);  // it may glide into view
    // Goes 8 pixels across and 16 down from the corner, to land inside the box and not on its
    // edge: from (200, 300) to (208, 284).
    const auto corners = Now().hud().front()->Corners();
    return {corners[1].x + 8, corners[1].y - 16};
  }
  bool Writes(const std::string& line) {
    if (line == "tut_pc_30_when") {
      who.stage.Drag(LitCorner(), Vector2{700, 420});
    } else if (line == "tut_pc_31_then") {
      // Taken before the block is looked up, because LitCorner lets the stage run and the page may
      // change meanwhile.
      const Vector2 from = LitCorner();
      const BlockView& first = *BlockLesson::OnPage("trigger_selection_on_mouse");
      const Vector3 below =
          first.stack->node().world().Point({first.corner.x + 8, first.corner.y - first.size.y - 16, 0});
      // The aim is 16 below the first block's lower edge and 8 in from its side, reckoned in the
      // stack's own space and then brought into the world.
      who.stage.Drag(from, {below.x, below.y});
    } else if (line != "tut_pc_33_try" && line >= "tut_pc_29b") {
      // Reached by lines that sort from "tut_pc_29b" on, apart from the two drags above and the
      // try, which is a press in the world. The corner is looked for again before each click.
      for (int i = 0; i < 6 && Line() == line; ++i) {
        who.stage.ClickAt(LitCorner());
        Leaves(line, 1.5);
      }
    } else {
      return false;
    }
    return true;
  }
};

struct WithFingers final : Newcomer {
  using Newcomer::Newcomer;
  float Heading() override { return CameraOrbit::Current()->xDeg; }
  // Two pixels a degree, kept between 16 and 300: 5 degrees would be 10 pixels and become 16, and
  // 200 degrees become 300. The sign is put back afterwards.
  void TurnBy(float degrees) override {
    constexpr float Tap = 16, Widest = 300;  // pixels: a shorter way would be a tap
    const float by = std::copysign(std::clamp(std::abs(degrees) * 2, Tap, Widest), degrees);
    const Vector2 middle = Screen::Size() * 0.5f - Vector2{0, 60};
    who.stage.Touch(middle);
    who.Run(0.05);
    // Goes in four parts with time between them: 60 degrees are 120 pixels, touched at 30, 60, 90
    // and 120.
    for (int i = 1; i <= 4; ++i) {
      who.stage.Touch(middle + Vector2{by * static_cast<float>(i) / 4, 0});
      who.Run(0.03);
    }
    who.stage.LiftFinger();
    who.Run(0.05);
  }
  // Leaves the finger on the stick, so whoever calls this has to lift it.
  void Push(double seconds) {
    const Vector2 stick = who.stage.Reach("JoystickCanvas/Move");
    who.stage.Touch(stick);
    who.Run(0.03);
    who.stage.Touch(stick + Vector2{0, 70});
    who.Run(seconds);
  }
  void Go(double seconds, bool runs) override {
    // Taps if running is wanted and not yet on. Nothing here turns it off again when a later call
    // wants to walk.
    if (runs && !PlayerMovement::Instance()->isRunning) who.stage.Tap("JoystickCanvas/Run");
    Push(seconds);
    who.stage.LiftFinger();
    who.Run(0.05);
  }
  void GoAndJump() override {
    Push(0.5);
    const Vector2 jump = who.stage.Aim(who.stage.Find("JoystickCanvas/Jump"));
    // A second finger, since the first is still pushing the stick and has to stay down through the
    // jump.
    who.stage.Touch(jump, 1);
    who.Run(0.05);
    who.stage.LiftFinger(1);
    who.Run(0.7);
    who.stage.LiftFinger();
  }
  void Press(Vector2 at) override { who.stage.Tap(at); }
  void Use(Vector3) override {
    if (Line() == "tut_mob_13_switch") return who.stage.Tap(PixelAt(RedButton()));
    if (Line() == "tut_mob_11_pickup")
      return who.stage.Tap(PixelAt(TourIsland::Piece("TUT_Lantern")->node().position() + Up * 0.15f));
    // With nothing in focus, or no prompt for it, nothing is tapped.
    const QueltInteractable* offered = QueltInteractable::Focused();
    if (Node* prompt = offered ? offered->PromptTransform() : nullptr) who.stage.Tap(who.stage.Aim(*prompt));
  }
  bool Does(const std::string& line) override {
    if (line == "tut_mob_01_look") {
      for (int i = 0; i < 20 && Line() == line; ++i) TurnBy(i % 4 < 2 ? 60 : -60);
    } else if (line == "tut_mob_05_zoom_in" || line == "tut_mob_06_zoom_out") {
      const Vector2 middle = Screen::Size() / 2 - Vector2{0, 60};
      for (int i = 0; i < 12 && Line() == line; ++i) {
        for (int far = 0; far <= 10; ++far) {
          // Each finger goes from 20 to 180 pixels off the middle, or the other way round to zoom
          // out, so the gap between them runs from 40 to 360.
          const float apart = 20 + 16 * static_cast<float>(line == "tut_mob_05_zoom_in" ? far : 10 - far);
          who.stage.Touch(middle - Vector2{apart, 0}, 0);
          who.stage.Touch(middle + Vector2{apart, 0}, 1);
          who.Run(0.03);
        }
        // Both fingers leave before the next try, or going back to the start would undo the zoom.
        who.stage.LiftFinger(0);
        who.stage.LiftFinger(1);
        who.Run(0.1);
      }
    } else if (line == "tut_mob_08_stand") {
      who.Run(2);
      Use({});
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
  // A fatal failure inside Enter leaves Enter alone, so it has to be asked for here. The tour is
  // taken up to the line where the next test sets in.
  if (!testing::Test::HasFatalFailure()) newcomer.TakeAll("tut_pc_19_edit");
}

TEST(NewcomerTest, BuildsAndWritesAScriptWithAMouse) {
  Visitor mila;
  WithMouse newcomer(mila);
  newcomer.Enter();
  if (testing::Test::HasFatalFailure()) return;
  ASSERT_TRUE(newcomer.SkipTo("tut_pc_19_edit"));
  newcomer.TakeAll();
}

TEST(NewcomerTest, TakesTheTourWithFingers) {
  // Declared first and so destroyed last: the device stays a phone for as long as the visitor is
  // there.
  const OrderedDevice phone(DeviceManager::MOBILE);
  Visitor mila;
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  // Set before anything is touched; the widest drag of 300 pixels from the middle stays within
  // half the width of 600.
  Screen::Set({1200, 540});
  WithFingers newcomer(mila);
  newcomer.Enter();
  if (!testing::Test::HasFatalFailure()) newcomer.TakeAll();
}

}  // namespace
