/*
 * Tests the whiteboards of a space from the outside: how the view gets past one's own back, how
 * drawing begins and ends by key, mouse and finger, and how boards come from a model or return
 * after a deletion. Most tests let a visitor enter the studio, wait until the first board has its
 * key and stand 1.9 m before it. Strokes are then made through real input or a writer and read
 * back from the history of the board, which takes them up with a delay, so the tests wait for its
 * size.
 */
#include <gtest/gtest.h>

#include "app/classroom/boards/BoardsOfSpaces.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AlongGround.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/input/Mouse.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OrderedDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Whiteboard;

namespace {

// Stands in for anything with words on it. The corners go from the bottom left over the top left
// to the top right and the bottom right, as the sign itself sees its right. Height follows the
// world's up, so a tilted sign would be wrong; with the default half the words are 0.8 m wide and
// 0.3 m high.
class Sign final : public Component, public Readable {
 public:
  Vector2 half{0.4f, 0.15f};  // metres
  std::optional<Words> ToRead() const override {
    const Vector3 middle = node().position(), right = node().rotation() * Right * half.x, up = Up * half.y;
    return Words{{middle - right - up, middle - right + up, middle + right + up, middle + right - up}, 1};
  }
};

}  // namespace

// Right behind one's own back, on the way from the eye through so much of one's height. Words that reach further than
// one's back at both sides are hidden from over either shoulder.
TEST(Drawing, WhoStandsStillSeesPastOrThroughTheirOwnBackWhatCounts) {
  enum What { Thing, Usable, Words, LeftWords, RightWords, Board, Person };
  enum View { Stays, GoesElsewhere, SeesThrough };
  // The height is where the line from the eye passes through one's own body: 1.5 m is the upper
  // back and 0.85 m the legs. The view may stay, move to another place or look through a thinned
  // body.
  const struct {
    const char* name;
    What what;
    float height;
    View view;
  } cases[] = {{"a box", Thing, 1.5f, Stays},
               {"a ball", Usable, 1.5f, GoesElsewhere},
               {"a sign", Words, 1.5f, GoesElsewhere},
               {"the right end of a small sign", LeftWords, 1.5f, GoesElsewhere},
               {"its left end", RightWords, 1.5f, GoesElsewhere},
               {"a board", Board, 1.5f, SeesThrough},
               {"somebody", Person, 1.5f, GoesElsewhere},
               {"a sign behind one's legs", Words, 0.85f, Stays},
               {"a ball behind them, which a prompt offers", Usable, 0.85f, GoesElsewhere}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    Visitor mila;
    ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
    const Node& me = PlayerNetworkSetup::Instance->node();
    // Gives the view time to settle, because the place of the eye measured below is what each
    // later movement is compared with.
    mila.Run(3);
    ASSERT_FALSE(OwnBodyFade::Thin(me));
    const Node& eye = QueltViewer::Camera()->node();
    const Vector3 from = eye.position(), back = me.position() + Up * one.height, way = (back - from).Unit();
    Node& thing = mila.stage.Add("Thing");
    // 1.35 m beyond the back on the very line from the eye, so one's own body is exactly in the
    // way. It is turned along the ground to stay upright.
    thing.SetLocalPose(back + way * 1.35f, Quaternion::Looking(AlongGround(way)), One * 0.2f);
    if (one.what == LeftWords || one.what == RightWords) {
      // These signs are 0.4 m wide and moved sideways, so that only one end is near the line:
      // shifted by -0.26 one reaches from -0.46 to -0.06, and shifted by 0.34 the other reaches
      // from 0.14 to 0.54.
      thing.SetPosition(thing.position() + thing.rotation() * Right * (one.what == LeftWords ? -0.26f : 0.34f));
      thing.Add<Sign>([](Sign& sign) { sign.half = {0.2f, 0.075f}; });
    } else if (one.what == Words || one.what == Board) {
      // A board is 4 m wide and reaches past both shoulders, so moving the view wouldn't help and
      // the body has to thin. The sign is 0.4 m wide and can be seen from beside it.
      thing.Add<Sign>([&](Sign& sign) { sign.half.x = one.what == Board ? 2 : 0.2f; });
    } else if (one.what == Person) {
      // People are reported by where their feet are, so the point is lowered by 1.58 m for
      // somebody whose upper part is at the place of the thing.
      LabelSpot::People->Listen(Action<std::vector<Vector3>&>(
          [feet = thing.position() - Up * 1.58f](auto& people) { people.push_back(feet); }));
    } else {
      thing.Add<MeshRenderer>([](MeshRenderer& renderer) {
        renderer.SetMesh(Mesh::Box());
        renderer.SetMaterial(Make<Material>(Shader::Lit()));
      });
      // Without QueltInteractable it is a mere box, for which the view doesn't move; that
      // component is all that makes the ball differ from it.
      thing.Add<Collider>().SetBox({}, One);
      if (one.what == Usable) thing.Add<QueltInteractable>();
    }
    mila.Run(3);
    const Vector3 there = eye.position();
    const float moved = Distance(there, from);
    // 0.3 m parts a real change of place from small movements of the camera.
    EXPECT_EQ(moved > 0.3f, one.view == GoesElsewhere) << moved;
    // Looks at 20 moments over two seconds, since a single look could miss a body that changes
    // back and forth.
    for (int i = 0; i < 20; ++i) {
      mila.Run(0.1);
      EXPECT_EQ(OwnBodyFade::Thin(me), one.view == SeesThrough) << "without a flicker";
      EXPECT_FALSE(OwnBodyFade::Fades(me)) << "one still sees oneself";
    }
    EXPECT_LT(Distance(eye.position(), there), 0.05f) << "the view stays calm";
    mila.stage.Hold(Key::W);
    EXPECT_TRUE(mila.Until([&] { return !OwnBodyFade::Thin(me); }, 2)) << "on the way, one is whole";
    mila.stage.Hold(Key::W, false);
  }
}

// Somebody walks up to the board in a space and draws on it with the mouse.
TEST(Drawing, BeginsWithAKeyAndEndsWithOne) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Appear());
  ASSERT_TRUE(mila.Until([] { return !QueltWhiteboard::All->empty() && QueltWhiteboard::All->front()->HasKey(); }));
  QueltWhiteboard& board = *QueltWhiteboard::All->front();
  const Vector3 middle = board.ToWorld({0.5f, 0.5f}), at = middle + board.Frame().facing * 1.9f;
  // The angle is 0 towards +z, hence x before z in atan2. For a board that faces +z the way to it
  // is (0, -1.9), which gives 180 degrees.
  PlayerMovement::Stand({at.x, 0.05f, at.z}, std::atan2(middle.x - at.x, middle.z - at.z) * ToDegrees);
  const auto isOffered = [] {
    const auto* focus = QueltInteractable::Focused();
    return focus && focus->promptKey == "whiteboard.prompt.draw";
  };
  ASSERT_TRUE(mila.Until(isOffered, 20));
  const auto pixel = [&](Vector2 onBoard) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(board.ToWorld(onBoard));
    return Vector2{seen.x, seen.y};
  };
  // Drags to the right and then back by the same 20 pixels, so the view ends about where it began.
  // Only the first drag is checked, against the angle from before both.
  const auto looksAround = [&] {
    const float before = CameraOrbit::Current()->xDeg;
    for (const float across : {20.0f, -20.0f}) {  // and back
      mila.stage.MoveMouse(pixel({0.5f, 0.5f}));
      mila.stage.HoldMouse(true, Mouse::RightButton);
      mila.stage.MoveMouse(Mouse::Pointer() + Vector2{across, 0});
      mila.stage.Frame();
      if (across > 0) EXPECT_GT(CameraOrbit::Current()->xDeg, before + 1);
      mila.stage.HoldMouse(false, Mouse::RightButton);
    }
  };
  looksAround();
  // The share of the view's width that the board takes, which tells how near the view is without
  // depending on the size of the window.
  const auto width = [&] { return (pixel({1, 0.5f}).x - pixel({0, 0.5f}).x) / QueltViewer::Camera()->PixelSize().x; };
  const float before = width();
  mila.stage.Press(Key::E);
  ASSERT_EQ(&board, WhiteboardDesk::Drawing());
  mila.Run(0.3);
  EXPECT_GT(width(), 0.5f) << "the view comes close";
  // Kept for the end of the test, where the visitor stands at this very spot.
  const Vector3 close = QueltViewer::Eye()->position();
  // Looking around gives up the close view but not the drawing: the width falls back to what it
  // was, and the strokes below still land on the board.
  looksAround();
  mila.Run(0.3);
  EXPECT_NEAR(width(), before, 0.02f) << "until one looks elsewhere";

  // However fast the mouse goes, the line goes through all places at which it was.
  mila.stage.MoveMouse(pixel({0.3f, 0.3f}));
  mila.stage.HoldMouse(true);
  // Three moves are queued before a single frame. Taking only the last place of the mouse would
  // give a line of two points; the start and these three make four.
  for (Vector2 place : {Vector2{0.4f, 0.6f}, {0.5f, 0.3f}, {0.6f, 0.6f}})
    Input::Queue(MouseEvent{nullptr, {.position = pixel(place), .buttons = 1}});
  mila.stage.Frame();
  mila.stage.HoldMouse(false);
  ASSERT_TRUE(mila.Until([&] { return board.History().Committed().size() == 1; }));
  const WhiteboardStroke& line = *board.History().Committed().front().stroke;
  ASSERT_EQ(4u, line.Points.size());
  // Points hold whole numbers, and dividing by Full gives the share of the board again. Point 1 is
  // the first queued place, (0.4, 0.6).
  EXPECT_NEAR(0.6, WhiteboardStroke::V(line.Points[1]) / WhiteboardStroke::Full, 0.01);

  // One's own back is out of the way meanwhile.
  const auto* body = PlayerNetworkSetup::Instance->model()->Below<Renderer>(false);
  ASSERT_TRUE(body);
  EXPECT_TRUE(body->hiddenByOthers());

  EXPECT_EQ(0, QueltInteractable::Showing()) << "the pointer is a pen, and E ends it";

  // A press on the toolbar is no line.
  mila.stage.Click("Ink_red");
  EXPECT_EQ(2, WhiteboardDesk::Instance->ink);
  mila.stage.Click("Eraser");
  mila.stage.ClickAt(pixel({0.5f, 0.5f}));
  // The one line and the eraser make two. Had the clicks on the toolbar drawn anything, there
  // would be more.
  ASSERT_TRUE(mila.Until([&] { return board.History().Committed().size() == 2; }));
  // Erasing is a stroke like others in the history, so undoing it brings the line back and leaves
  // one.
  EXPECT_TRUE(board.History().Committed().back().stroke->Erase);
  mila.stage.Press(Key::LeftControl, Key::Z);
  EXPECT_EQ(1u, board.History().Committed().size());

  mila.stage.Click("Clear");
  ASSERT_TRUE(mila.Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  mila.stage.Click("ConfirmButton");
  EXPECT_TRUE(mila.Until([&] { return board.History().IsEmpty(); }));
  // Lets the question close first, so that E reaches the desk again.
  mila.Run(0.5);
  mila.stage.Press(Key::E);
  EXPECT_FALSE(WhiteboardDesk::Drawing());
  EXPECT_FALSE(body->hiddenByOthers());

  // Now the visitor stands where the close view was before, so the eye has hardly any way to go.
  // The body has to be hidden even then.
  PlayerMovement::Stand({close.x, 0.05f, close.z}, std::atan2(middle.x - at.x, middle.z - at.z) * ToDegrees);
  mila.Run(1);
  ASSERT_TRUE(mila.Until(isOffered, 20));
  mila.stage.Press(Key::E);
  mila.Run(0.5);
  EXPECT_TRUE(body->hiddenByOthers()) << "nobody looks at the board through their own hair";
}

// Whoever holds a tablet has a thumb on its glass.
// The body of its frame stands before it.
TEST(Drawing, BeginsWithAClickOnTheBoardOfTheStudio) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return !QueltWhiteboard::All->empty() && QueltWhiteboard::All->front()->HasKey(); }));
  QueltWhiteboard& board = *QueltWhiteboard::All->front();
  const Vector3 middle = board.ToWorld({0.5f, 0.5f}), at = middle + board.Frame().facing * 1.9f;
  PlayerMovement::Stand({at.x, 0.05f, at.z}, std::atan2(middle.x - at.x, middle.z - at.z) * ToDegrees);
  ASSERT_TRUE(mila.Until([] {
    const auto* focus = QueltInteractable::Focused();
    return focus && focus->promptKey == "whiteboard.prompt.draw";
  }));
  mila.Run(1);
  // Clicks on the surface away from its middle, with no key pressed: the place under the pointer
  // has to lead to the board as well.
  const Vector3 seen = QueltViewer::Camera()->ToScreen(board.ToWorld({0.85f, 0.7f}));
  mila.stage.ClickAt({seen.x, seen.y});
  EXPECT_TRUE(mila.Until([&] { return WhiteboardDesk::Drawing() == &board; }, 3));
}

TEST(Drawing, AThumbThatRestsDoesntStopOtherFingers) {
  const OrderedDevice tablet(DeviceManager::MOBILE);
  Visitor mila;
  Screen::Set({1440, 1080}, 200);
  if (!DeviceManager::Instance.Get()) Scenes::Kept().Add("Device").Add<DeviceManager>();
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return !QueltWhiteboard::All->empty() && QueltWhiteboard::All->front()->HasKey(); }));
  QueltWhiteboard& board = *QueltWhiteboard::All->front();
  const Vector3 middle = board.ToWorld({0.5f, 0.5f}), at = middle + board.Frame().facing * 1.9f;
  PlayerMovement::Stand({at.x, 0.05f, at.z}, std::atan2(middle.x - at.x, middle.z - at.z) * ToDegrees);
  ASSERT_TRUE(mila.Until(
      [] {
        const auto* focus = QueltInteractable::Focused();
        return focus && focus->promptKey == "whiteboard.prompt.draw";
      },
      20));
  mila.stage.Press(Key::E);
  ASSERT_EQ(&board, WhiteboardDesk::Drawing());
  mila.Run(1);
  const auto pixel = [&](Vector2 onBoard) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(board.ToWorld(onBoard));
    return Vector2{seen.x, seen.y};
  };
  for (const bool thumb : {false, true}) {
    // Finger 0 goes down in the second round only and stays there while finger 1 draws. Each round
    // adds one stroke, so 1 and then 2 are expected.
    if (thumb) mila.stage.Touch(pixel({0.5f, 1.1f}), 0);  // above the board
    for (const Vector2 place : {Vector2{0.3f, 0.4f}, {0.4f, 0.6f}, {0.5f, 0.4f}}) mila.stage.Touch(pixel(place), 1);
    mila.stage.LiftFinger(1);
    EXPECT_TRUE(mila.Until([&] { return board.History().Committed().size() == 1u + thumb; }, 3)) << thumb;
  }
  mila.stage.LiftFinger(0);
}

// The one in the catalogue is drawn on from its front, where its pens lie.
TEST(Drawing, TheWhiteboardOnWheelsIsABoard) {
  Stage stage{StartQuelt};
  const std::string link = "https://files.invalid/whiteboard.glb";
  // The samples lie beside the folder of the program: for /build/bin/tests this gives
  // /build/samples/whiteboard.glb.
  const auto sample =
      std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "samples/whiteboard.glb";
  // Puts the model into the cache under its link before the object asks for it. Names that end in
  // .invalid are reserved and lead nowhere, so the cache has to supply it.
  CacheSystem::Instance->Keep(link, Files::Read(sample.string()).value_or(""));
  Node& node = stage.Add("Whiteboard on wheels");
  auto& element = node.Add<RuntimeMadeObject>();
  node.Add<BoardsOfModel>();
  element.mytype = "myobject";
  element.spawnedLink = link;
  element.CreateObject();
  // The model is read by workers, so each round lets them finish and then runs a frame that can
  // take up the result. After 60 rounds it gives up, and the check below fails.
  for (int i = 0; i < 60 && !node.Below<QueltWhiteboard>(); ++i) {
    Workers::Finish();
    stage.Frame();
  }
  const auto* board = node.Below<QueltWhiteboard>();
  ASSERT_TRUE(board);
  EXPECT_NEAR(1.6, board->Size().x, 0.001);
  EXPECT_NEAR(0.95, board->Size().y, 0.001);
  EXPECT_GT(board->Frame().facing.z, 0.99f);
  // A point 1.019 m in front is 1 m away, so the surface lies 0.019 m before the middle of the
  // model.
  EXPECT_NEAR(1, board->Distance({0, 1.35f, 1.019f}), 0.01);
}

TEST(Drawing, ADeletedBoardComesBackWithWhatWasOnIt) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  // Looked up by its id each time, because the object that comes back after the deletion is a new
  // one and an old pointer would lead nowhere.
  const auto lamp = [] { return RuntimeMadeObject::WithId("12"); };
  // The check inside is an EXPECT because ASSERT returns nothing and can't stand in a function
  // that gives a value.
  const auto build = [&]() -> QueltWhiteboard& {
    QueltWhiteboard& board = QueltWhiteboard::Build(lamp()->node(), {2, 1});
    EXPECT_TRUE(space.Until([&] { return board.HasKey(); }));
    return board;
  };
  QueltWhiteboard& board = build();
  WhiteboardWriter pen;
  for (float at : {0.2f, 0.6f}) {
    pen.Begin(board, {214, 40, 40, 255}, 200, false);
    // 300 points are more than one stroke takes, so each line is kept as two strokes and the two
    // lines make four. They run from 0.2 to about 0.56 and from 0.6 to about 0.96.
    for (int i = 0; i < 300; ++i) pen.Add({at + 0.0012f * static_cast<float>(i), 0.5f});
    pen.Lift();
  }
  ASSERT_TRUE(space.Until([&] { return board.History().Committed().size() == 4; }));
  // A copy, since the board and its history go away with the lamp.
  const std::vector<uint32_t> points = board.History().Committed().back().stroke->Points;
  lamp()->OnClickDelete();
  ASSERT_TRUE(space.Until([&] { return !lamp(); }));
  QueltEditPresenter::Ensure().UndoOnce();
  ASSERT_TRUE(space.Until([&] { return lamp() != nullptr; }));
  QueltWhiteboard& again = build();
  ASSERT_TRUE(space.Until([&] { return again.History().Committed().size() == 4; }));
  EXPECT_EQ(points, again.History().Committed().back().stroke->Points);
  EXPECT_TRUE(again.UndoMine());
  // The last line was two strokes that belong together, so one undo takes both: 4 - 2 = 2. This
  // bond has to survive the deletion as well as the points do.
  EXPECT_EQ(2u, again.History().Committed().size()) << "what was undone together still is";
}
