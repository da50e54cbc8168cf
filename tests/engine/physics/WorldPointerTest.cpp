/*
 * A mouse or a finger is moved over things in the world, and listeners write down the messages
 * they hear as letters. The fixture puts a listening box before a camera; tests play input through
 * the stage, then take the letters and compare them, order included. Taking empties the record, so
 * what is left untaken shows up in the next comparison.
 */
#include <gtest/gtest.h>

#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

struct Listener : Component, PointerTarget {
  std::string heard;
  // The message's number picks the letter, so the string must keep the order of Message.
  void OnPointer(Message message) override { heard += "prcdeol"[message]; }
  std::string Take() { return std::exchange(heard, {}); }
};

struct WorldPointerTest : testing::Test {
  Stage stage;
  // A ray through the middle of the screen meets the box at the origin; one through the corner
  // misses it.
  Vector2 middle = Screen::Size() / 2, corner{5, 5};
  Listener& box = stage.Add("box").Add<Listener>();
  WorldPointerTest() {
    Node& eye = stage.Add("eye");
    eye.SetPosition({0, 0, -5});
    eye.Add<Camera>();
    box.node().Add<Collider>().SetBox({}, One);
  }
};

TEST_F(WorldPointerTest, TheMouseHoversPressesDragsAndClicks) {
  stage.MoveMouse(corner);
  EXPECT_EQ(box.Take(), "");
  stage.MoveMouse(middle);
  EXPECT_EQ(box.Take(), "eo");
  stage.HoldMouse(true);
  EXPECT_EQ(box.Take(), "po");
  stage.Frame();
  EXPECT_EQ(box.Take(), "do");
  stage.HoldMouse(false);
  EXPECT_EQ(box.Take(), "cro");
  stage.HoldMouse(true);
  stage.MoveMouse(corner);
  // The drag still goes to what was pressed, even in the frame in which the pointer leaves it.
  EXPECT_EQ(box.Take(), "podl");
  stage.HoldMouse(false);  // not over it: no click
  EXPECT_EQ(box.Take(), "r");
  // Pressed over nothing, so coming over the box and letting go there brings neither press, click
  // nor release.
  stage.HoldMouse(true);
  stage.MoveMouse(middle);
  stage.HoldMouse(false);
  EXPECT_EQ(box.Take(), "eoo");
  WorldPointer::SetActive(false);
  EXPECT_EQ(box.Take(), "l");
  stage.ClickAt(middle);
  EXPECT_EQ(box.Take(), "");
}

TEST_F(WorldPointerTest, NobodyStandsInTheWay) {
  for (const char* layer : {"Player", "LocalAvatarBody"}) {
    Node& person = stage.Add("person");
    person.SetPosition({0, 0, -2});
    person.layer = static_cast<uint8_t>(Layers::Number(layer));
    person.Add<Collider>().SetBox({}, One);
    stage.MoveMouse(corner);
    // Drops what the move brought, so the click has to come from ClickAt.
    box.Take();
    stage.ClickAt(middle);
    EXPECT_NE(box.Take().find('c'), std::string::npos) << layer;
    // The next person must not stand behind this one.
    DestroyNow(person);
  }
}

TEST_F(WorldPointerTest, AFingerTapsAndIsGone) {
  stage.Tap(middle);
  // The click comes before the release, and the lifted finger leaves at once.
  EXPECT_EQ(box.Take(), "peocrl");
}

TEST_F(WorldPointerTest, ABodyHearsForPartsThatDontAndACoveredThingHearsNothing) {
  Node& table = stage.Add("table");
  table.SetPosition({0, 0, -2});
  Listener& body = table.Add<Listener>();
  table.Add<Body>().SetKinematic(true);
  Node& leg = table.AddChild("leg");
  leg.Add<Collider>().SetBox({}, One);
  stage.MoveMouse(middle);
  EXPECT_EQ(body.Take(), "eo");
  EXPECT_EQ(box.Take(), "");
  EXPECT_TRUE(WorldPointer::Answers(table));
  // It asks about the node itself, though a hit on the leg does reach the table's listener.
  EXPECT_FALSE(WorldPointer::Answers(leg));
  Listener& own = leg.Add<Listener>();
  stage.Frame();
  // The leg takes over while the pointer rests on it: it hears no enter, and the table no leave.
  EXPECT_EQ(own.Take(), "o");
  EXPECT_EQ(body.Take(), "");
  DestroyNow(table);
  stage.Frame();
  EXPECT_EQ(box.Take(), "eo");
}

}  // namespace
