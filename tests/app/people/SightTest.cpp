/*
 * Checks which thing a point on the screen meets, whether a thing shows at all, and where a click
 * lands. The shared fixture sets up a stage with a camera and a box ahead of it; the tests put
 * walls, pictures, words or a door before that box and ask again. FrontAtNow is expected to answer
 * at once, while FrontAtLatest and Visible are asked over several frames before their answers
 * count. Some tests also set static state of the pointing classes, which is shared beyond the
 * fixture.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/QueltTextPlate.h"
#include "app/space/nodes/ElementText.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/device/Texture.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

// A thing five metres ahead, a metre wide, and whatever stands before its left half.
struct Sight : testing::Test {
  Stage stage{StartQuelt};
  Node& eye = stage.Add("Eye");
  Node& thing = Box("Thing", {0, 0, 5}, {1, 1, 1});
  Vector2 middle = Screen::Size() / 2, left = middle - Vector2{30, 0}, right = middle + Vector2{30, 0};

  Sight() {
    eye.tag = "MainCamera";
    eye.Add<Camera>();
    stage.Frame();
  }
  // The size goes into the scale of the node, so the collider of size One grows along with the
  // mesh. Each box gets a material of its own, and changing its queue leaves the others as they
  // are.
  Node& Box(std::string name, Vector3 place, Vector3 size, int queue = 2000) {
    Node& node = stage.Add(std::move(name));
    node.SetLocalPose(place, {}, size);
    node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      renderer.SetMaterial(Make<Material>(Shader::Lit()));
      renderer.material()->SetQueue(queue);
    });
    node.Add<Collider>().SetBox({}, One);
    return node;
  }
  // Two wide around x = -1, it spans x from -2 to 0. Its right edge thus meets the middle of the
  // view, covering the left point and leaving the right one free.
  Node& Wall(int queue = 2000) { return Box("Wall", {-1, 0, 3}, {2, 2, 0.1f}, queue); }
  bool Latest(Vector2 at) { return QueltSightGpu::FrontAtLatest(&thing, at); }
};

TEST_F(Sight, WhatStandsBeforeAThingTakesItsClicks) {
  // The field lets tells whether the thing can still be clicked at the left point. Each put builds
  // its obstacle only when called, so the cases never stand on the stage together.
  struct {
    const char* what;
    std::function<Node*()> put;
    bool lets;
  } cases[] = {{"nothing", [] { return nullptr; }, true},
               {"a wall", [&] { return &Wall(); }, false},
               {"a window", [&] { return &Wall(3000); }, true},
               {"a hidden wall",
                [&] {
                  Node& wall = Wall();
                  wall.SetActive(false);
                  return &wall;
                },
                true},
               {"a person",
                [&] {
                  Node& person = stage.Add("Person");
                  person.Add<PlayerNetworkSetup>();
                  Wall().SetParent(&person);
                  return &person;
                },
                true},
               {"a part of itself",
                [&] {
                  Node& wall = Wall();
                  wall.SetParent(&thing);
                  return &wall;
                },
                true}};
  for (const auto& it : cases) {
    Node* before = it.put();
    EXPECT_EQ(QueltSightGpu::FrontAtNow(&thing, left), it.lets) << it.what;
    EXPECT_TRUE(QueltSightGpu::FrontAtNow(&thing, right)) << it.what;
    // Passing the obstacle as third argument leaves it out of account, so even the wall lets the
    // click through.
    if (before) EXPECT_TRUE(QueltSightGpu::FrontAtNow(&thing, left, before)) << it.what;
    if (before) DestroyNow(*before);
  }
  EXPECT_FALSE(QueltSightGpu::FrontAtNow(&thing, middle + Vector2{0, 300}));  // beside it
}

// A ring: its middle is transparent.
TEST_F(Sight, ThroughTheHolesOfAPictureOneSeesWhatIsBehind) {
  Pixels ring(8, 8);
  // For columns 0 to 7, i % 8 * 2 - 7 runs from -7 to 7 in steps of two. Only 7 exceeds 5, so just
  // the outermost pixels are opaque: column 0 gives 7 and alpha 255, column 1 in a middle row
  // gives 5 and alpha 0.
  for (int i = 0; i < 64; ++i)
    ring.At(i % 8, i / 8)[3] = std::max(std::abs(i % 8 * 2 - 7), std::abs(i / 8 * 2 - 7)) > 5 ? 255 : 0;
  Node& picture = stage.Add("Ring");
  picture.SetPosition({0, 0, 4});
  picture.Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(ring), SpriteBorders{}, 8.0f));
  Vector3 seen = eye.Get<Camera>()->ToScreen({0.45f, 0, 4});
  Vector2 rim{seen.x, seen.y};
  EXPECT_TRUE(QueltSightGpu::FrontAtNow(&thing, middle));
  EXPECT_FALSE(QueltSightGpu::FrontAtNow(&thing, rim));
  EXPECT_TRUE(QueltSightGpu::FrontAtNow(&picture, rim));
}

// Goggles lie on a table: one clicks on their middle, and the table is seen there.
TEST_F(Sight, WhatIsHardlyMetIsMeantRightBesideIt) {
  Node& goggles = stage.Add("Goggles");
  goggles.SetPosition({0, 0, 3});
  // The rims span 0.0125 to 0.0175 on either side, which leaves a gap of 0.025 at the middle. Box
  // places them in the world before they get their parent.
  for (const float side : {-0.015f, 0.015f}) Box("Rim", {side, 0, 3}, {0.005f, 0.03f, 0.01f}).SetParent(&goggles);
  EXPECT_TRUE(QueltSightGpu::FrontAtNow(&goggles, middle));
  EXPECT_FALSE(QueltSightGpu::FrontAtNow(&goggles, middle + Vector2{60, 0}));
  Box("Door", {0, 0, 2}, {1, 1, 0.1f});
  EXPECT_FALSE(QueltSightGpu::FrontAtNow(&goggles, middle));
}

// Words alone, and words before their plate.
TEST_F(Sight, WordsCanBeClicked) {
  for (bool plate : {false, true}) {
    Node& sign = stage.Add("Sign");
    sign.SetPosition({0, 0, 3});
    ElementText& words = ElementText::Build(sign);
    words.SetText("MMMMMMMM");
    words.SetSize(5);
    if (plate) QueltTextPlate::Flow(sign, true, "#112233");
    stage.Run(0.1);
    EXPECT_TRUE(QueltSightGpu::FrontAtNow(&sign, middle)) << plate;
    DestroyNow(sign);
  }
}

TEST_F(Sight, TheLatestAnswerComesAFrameLater) {
  Wall();
  EXPECT_FALSE(Latest(right));
  stage.Run(0.1);
  EXPECT_TRUE(Latest(right));
  // The answer for the right point is still handed out here, although the wall covers the left
  // one.
  EXPECT_TRUE(Latest(left));  // it glided there, and nobody has looked yet
  stage.Run(0.1);
  EXPECT_FALSE(Latest(left));
  stage.Find("Wall").SetActive(false);
  // Hiding the wall doesn't change an answer already given; it takes a new question and time to
  // pass.
  EXPECT_FALSE(Latest(left));
  stage.Run(0.3);
  Latest(left);  // asks again
  stage.Run(0.1);
  EXPECT_TRUE(Latest(left));
}

TEST_F(Sight, SeenIsWhatShowsAtAll) {
  // Asks twenty times with a frame after each, so that the value returned last has had time to
  // settle. The area is taken anew each time, as the view may have turned.
  auto visible = [&] {
    for (int i = 0; i < 20; ++i) {
      QueltSight::Visible(&thing, QueltSight::DrawnArea(&thing));
      stage.Frame();
    }
    return QueltSight::Visible(&thing, QueltSight::DrawnArea(&thing));
  };
  Wall();
  EXPECT_TRUE(visible());
  // Spans x from 0 to 2 and so closes the half that the wall leaves open.
  Node& more = Box("More", {1, 0, 3}, {2, 2, 0.1f});
  EXPECT_FALSE(visible());
  more.Get<Collider>()->SetEnabled(false);  // what can't be touched hides all the same
  stage.Find("Wall").Get<Collider>()->SetEnabled(false);
  EXPECT_FALSE(visible());
  more.Get<Collider>()->SetEnabled(true);
  more.name = "Carried";
  // Goes by name, hence the renaming just before. With this box left out, the right half of the
  // thing shows again.
  QueltSight::Carried->Add([](const Node& part) { return part.name == "Carried"; });
  EXPECT_TRUE(visible());  // what one carries hides nothing
  DestroyNow(more);
  EXPECT_TRUE(visible());
  eye.SetRotation(Quaternion::Euler({0, 180, 0}));
  EXPECT_FALSE(visible());
}

TEST_F(Sight, ClicksLandOnlyWhereNothingCoversTheWorld) {
  // Static, so the lambda needs no capture and holds no reference to a local that ends with the
  // test. It is set separately below because a static keeps its value if the test is repeated in
  // one process.
  static bool covered;
  covered = false;
  QueltWorldClicks::covered->Add([] { return covered; });
  Component& part = *thing.Get<Collider>();
  // ClickLandsOn takes no point, so the mouse has to be over the thing first.
  stage.MoveMouse(middle);
  EXPECT_TRUE(QueltSightGpu::ClickLandsOn(&part));
  covered = true;
  EXPECT_FALSE(QueltSightGpu::ClickLandsOn(&part));
}

// The ray of a hand still meets what makers have hidden.
TEST_F(Sight, NoHandUsesWhatIsHidden) {
  auto& element = thing.Add<RuntimeMadeObject>();
  QueltSightGpu::ByHand = true;
  for (const bool shown : {true, false}) {
    element.SetMeshRenderer(shown);
    EXPECT_EQ(QueltSightGpu::ClickLandsOn(thing.Get<Collider>()), shown);
  }
  // The switch is static and would carry over into later tests. The checks above are EXPECT, not
  // ASSERT, so this line is reached even when one fails.
  QueltSightGpu::ByHand = false;
}

// Else the legs of somebody behind an armchair would be drawn on it. Who edits finds things behind others, too.
TEST_F(Sight, InPlayALineIsOnlyWhereOneSeesTheThing) {
  constexpr int Size = 100, Half = Size / 2;
  Camera& camera = *eye.Get<Camera>();
  const auto target = Make<RenderTarget>(Size, Size);
  camera.SetTarget(target);
  Box("Wall", {-0.75f, 0, 3}, {1.5f, 3, 0.1f});
  for (const bool isPlay : {true, false}) {
    QueltOutlineShell& line =
        isPlay ? QueltOutlineShell::Build(thing, QueltOutlineShell::BelowPrompts) : QueltOutlineShell::Build(thing);
    line.Paint({1, 0, 1, 1});
    camera.Render();
    const Pixels seen = Device::Read(*target);
    // Looks for the line's magenta in columns from up to, but not including, to, over the full
    // height. With from 52 and to 100, i = 50 is row 1, column 54, so byte 4 * 154 = 616. The
    // thresholds leave room for slightly blended colours.
    const auto isDrawn = [&](int from, int to) {
      for (int i = 0; i < Size * (to - from); ++i) {
        const uint8_t* pixel = &seen.rgba[static_cast<size_t>(4 * (i / (to - from) * Size + from + i % (to - from)))];
        if (pixel[0] > 200 && pixel[1] < 50 && pixel[2] > 200) return true;
      }
      return false;
    };
    // The wall ends at the middle column, so columns 48 to 51 are left out, where either result
    // could appear.
    EXPECT_EQ(isDrawn(0, Half - 2), !isPlay);
    EXPECT_TRUE(isDrawn(Half + 2, Size));
    // Otherwise the line of the first round would still be drawn in the second.
    DestroyNow(line.node());
  }
}

}  // namespace
