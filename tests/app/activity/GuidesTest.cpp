// Guides: what they point at, and the way there.
#include <deque>

#include "app/activity/guides/GuideArrow.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/GuideTrail.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/items/QueltItem.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Rects.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Lamps, pictures and words are 2 m to the front, at 1.5, 3 and 4 m to the right.
struct GuidesTest : ElementsTest {
  static void Give(const char* id, const std::string& blocks) { RuntimeMadeObject::WithId(id)->SetElementBlob(blocks); }
  // Opens the level with the given number of lamps. Copies of the first one get the ids "31", "32"
  // and so on, at x = 5, 7 and so on; with one lamp the level stays as it is.
  void Open(int lamps = 1) {
    TP level = Level();
    for (int i = 1; i < lamps; ++i) {
      level.Lumieres.push_back(level.Lumieres[0]);
      level.Lumieres.back().randomNumber = "3" + std::to_string(i);
      level.Lumieres.back().PositionX = std::to_string(3 + 2 * i);
    }
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  }
  // Puts the player of this device into the scene. Until a test calls this, nobody is there who
  // could have reached a target.
  Node& Appear(Vector3 place) {
    Node& me = stage.Add("Me");
    me.SetPosition(place);
    me.Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
    return me;
  }
};

TEST_F(GuidesTest, TargetsAreFoundWhereTheyAreNow) {
  Open();
  Give("11", R"({"zone":{"name":"Hall","shape":{"size":[4,3,4]}}})");
  Give("13", R"({"point":{"name":"Door"}})");
  stage.Run(0.2);
  const auto zone = GuideTargets::Resolve("zone:11");
  ASSERT_TRUE(zone);
  EXPECT_NEAR(zone->position.y, RuntimeMadeObject::WithId("11")->node().position().y, 0.01f) << "its floor";
  EXPECT_EQ(zone->shape, nullptr);
  EXPECT_FALSE(zone->reached);
  // The zone is 4 m wide, so 1.5 m from its middle is still inside.
  Appear(zone->position + Vector3{1.5f, 0, 0});
  EXPECT_TRUE(GuideTargets::Resolve("zone:11")->reached) << "nobody who is there is sent to its middle";
  Node& area = RuntimeMadeObject::WithId("11")->node();
  // The zone is moved instead of the player and put back each time. With its floor 0.8 m above the
  // player's feet they still count as in it; with 3 m they don't.
  for (const auto& [above, isIn] : {std::pair(0.8f, true), std::pair(3.0f, false)}) {
    area.SetPosition(area.position() + Up * above);
    EXPECT_EQ(GuideTargets::Resolve("zone:11")->reached, isIn) << "from a table, or from the next floor: " << above;
    area.SetPosition(area.position() - Up * above);
  }
  Node& lamp = RuntimeMadeObject::WithId("12")->node();
  lamp.SetPosition({7, 0, 7});
  EXPECT_NEAR(GuideTargets::Resolve("object:12")->position.x, 7, 0.3f);
  EXPECT_EQ(GuideTargets::Resolve("object:12")->shape, &lamp);
  // Each of these gives no target: a kind without an id, an id that belongs to another kind
  // ("zone:12" is the lamp), an id nobody has, and a number that isn't one or is too large for 64
  // bits.
  for (const char* nothing : {"", "zone", "zone:", "zone:12", "point:11", "char:12", "object:", "object:999", "item:",
                              "item:tag:", "player:seven", "player:99", "player:99999999999999999999", "moon:1"})
    EXPECT_FALSE(GuideTargets::Resolve(nothing)) << nothing;

  // The wording for something missing is taken from the code, not written out here, so the test
  // holds in whatever language the texts are. Objects and players that can't be found must say the
  // same.
  const std::string gone = GuideTargets::Say("zone:99");
  const struct {
    std::string target, name;
  } names[]{{"zone:11", "Hall"},
            {"point:13", "Door"},
            {"object:12", "Lamp"},
            {"item:tag:fruit", "fruit"},
            {"player:" + std::to_string(Net::Me()->actor), Net::NameOf(Net::Me())},
            {"object:99", gone},
            {"player:seven", gone},
            {"moon", ""},
            {"", GuideTargets::Say("fromCondition")}};
  for (const auto& [target, name] : names) EXPECT_EQ(GuideTargets::Say(target), name) << target;
}

// The lists from which makers choose a target. Things of one kind with the same name are numbered
// from the second on, while a zone may share its name with an object, since the kind tells them
// apart.
TEST_F(GuidesTest, WhatOneCanChooseHasANameOfItsOwn) {
  Open(3);
  Give("13", R"({"zone":{"name":"Lamp"}})");
  stage.Run(0.2);
  std::vector<std::string> said;
  for (const auto& option : GuideTargets::Everything()) {
    // The first five letters of the id stand for the kind: "zone:" and "objec".
    said.push_back(option.id.substr(0, 5) + option.words);
    // Looking up a single target has to give the same words as the whole list, number included.
    // Otherwise a choice would change its name once it is made.
    EXPECT_EQ(GuideTargets::Only(option.id).at(0).words, option.words);
  }
  EXPECT_EQ(said, (std::vector<std::string>{"zone:Lamp", "objecLamp", "objecLamp 2", "objecLamp 3"}))
      << "plain words are no thing to go to";
  EXPECT_TRUE(GuideTargets::Only("object:13").empty()) << "a zone is no thing";
}

// Before a sign, nothing else would say where to stand.
TEST_F(GuidesTest, APlaceIsMarkedUntilOneIsThere) {
  Open();
  stage.Find("Eye").SetLocalPose({0, 1.6f, -1.2f}, {}, One);
  Node& lamp = RuntimeMadeObject::WithId("12")->node();
  lamp.SetPosition({0, 1, 0});
  GuideArrow arrow({0, 1, 0, 1});
  // A target is a place, the thing there if there is one, and how far away it is. Here there is no
  // thing, so the mark is the only hint and stays even at 1.2 m.
  arrow.Point({{}, nullptr, 1.2f}, 1);
  EXPECT_TRUE(stage.Find("GuideChevron").shown());
  // The same distance, but now with a thing that can be seen by itself: the mark would only cover
  // it.
  arrow.Point({{}, &lamp, 1.2f}, 1);
  EXPECT_FALSE(stage.Find("GuideChevron").shown()) << "it stands before one's eyes";
  stage.Find("Eye").SetLocalPose({0, 1.6f, -2.5f}, {}, One);
  arrow.Point({{0, 1, 0}, &lamp, 2.5f}, 1);
  EXPECT_TRUE(stage.Find("GuideChevron").shown()) << "too far away to be used, it still has to be found";
}

TEST_F(GuidesTest, AMarkLeavesTheNamesBesideItsThingInSight) {
  Open();
  stage.Find("Eye").SetLocalPose({0, 1.6f, -6}, {}, One);
  GuideArrow arrow({0, 1, 0, 1});
  // Places the mark anew before measuring it, so each call shows how it gives way to the labels
  // standing at that moment.
  const auto point = [&] {
    arrow.Point({{}, nullptr, 6}, 1);
    return Quelt::UI::ClearOfCards::AreaOf(*stage.Find("GuideChevron").Get<Box>());
  };
  const Rect before = point(), picture = Camera::Main()->Area();
  // The label begins 0.1 left of the mark and is 0.12 wide, so it reaches 0.02 into it, at the
  // height of its middle. Without giving way, the two would overlap.
  const Rect name = FromShare({before.x - 0.1f, before.center().y, 0.12f, 0.03f}, picture);
  Quelt::UI::RoomLabel label(Quelt::UI::RoomLabel::Rank::Name);
  label.Stand(name, 5);
  const Rect after = point();
  EXPECT_FALSE(Overlap(FromShare(after, picture), name));
  // Giving way has a limit: the mark may sink by less than a fifth of the picture's height.
  EXPECT_GT(after.y, before.y - 0.2f) << "still above its thing";
  // With the label's area empty, the mark has to go back to where it was, not stay aside.
  label.Stand({}, 5);
  EXPECT_NEAR(point().y, before.y, 0.02f);
}

// Below, there is no room for all of them on the way from the middle to the edge.
TEST_F(GuidesTest, ArrowsToTheSameSideCanAllBeRead) {
  Open();
  stage.Find("Eye").SetLocalPose({0, 1.6f, -1.2f}, {}, One);
  // One target is far to the right and one far below, both out of view, so each of the six arrows
  // is drawn at the edge and all of them want the same place.
  for (const Vector3 target : {Vector3{30, 1, 0}, Vector3{0, -30, 0}}) {
    // A deque leaves its elements where they are while it grows at the end, so arrows already
    // pointing aren't moved when the next one is made.
    std::deque<GuideArrow> arrows;
    for (int i = 0; i < 6; ++i) arrows.emplace_back(Color{0, 1, 0, 1}).Point({target, nullptr, 9}, 1);
    std::vector<Vector2> places;
    for (const Node* one : stage.Find("QueltGuideUI").children()) {
      if (one->name == "GuideArrow" && one->active()) places.push_back(one->Get<Box>()->anchoredPosition());
    }
    // None may be left out to make room. Without this, fewer arrows would pass the check of
    // distances more easily.
    ASSERT_EQ(places.size(), arrows.size());
    for (size_t i = 0; i < places.size(); ++i) {
      for (size_t j = 0; j < i; ++j)
        EXPECT_GT((places[i] - places[j]).Length(), 60) << target.y << ": " << j << ", " << i;
    }
  }
}

TEST_F(GuidesTest, DotsEndOnTheFloorBeforeATable) {
  Open();
  const auto addBox = [&](Vector3 at, Vector3 size) {
    Node& box = stage.Add("Box");
    box.SetPosition(at);
    box.Add<Collider>([&](Collider& area) { area.SetBox({}, size); });
  };
  // The floor's top is at y = 0. The table's top is at 0.9 and its front edge at z = 4.5, so the
  // target at 0.95 lies just above the table and can't be walked to.
  addBox({0, -0.5f, 0}, {20, 1, 20});
  addBox({0, 0.45f, 6}, {4, 0.9f, 3});
  stage.Run(0.1);
  GuideTrail trail;
  trail.Lead({}, {0, 0.95f, 6});
  trail.Draw({0, 1, 1, 1}, 1);
  size_t corners = 0;
  for (const MeshRenderer* dots : stage.Find("GuideDots").AllBelow<MeshRenderer>(true)) {
    for (const Vector3 corner : dots->mesh()->positions) {
      // A corner near 0.9 would mean that the trail climbs onto the table.
      EXPECT_LT(corner.y, 0.2f);
      ++corners;
    }
  }
  // Without any dots the loop above would check nothing and pass.
  EXPECT_GT(corners, 50u);
}

// It hangs 2.4 m up, above a door. Who stands before that is there; who is on the next floor isn't.
TEST_F(GuidesTest, AHighSignIsReachedOnTheFloorBelowIt) {
  Open();
  // Each slab is 0.2 m thick and lies with its top exactly at 0 or at 3.
  for (const float floor : {0.0f, 3.0f}) {
    Node& storey = stage.Add("Floor");
    storey.SetPosition({0, floor - 0.1f, 0});
    storey.Add<Collider>([&](Collider& area) { area.SetBox({}, {20, 0.2f, 20}); });
  }
  Node& sign = RuntimeMadeObject::WithId("13")->node();
  sign.SetPosition({0, 2.4f, 4});
  Node& door = stage.Add("Door");
  door.SetPosition({0, 1, 4});
  // The door reaches up to 2.05, just below the sign. Straight down from the sign one would meet
  // its upper edge, not the floor, yet the place has to be on the floor.
  door.Add<Collider>([&](Collider& area) { area.SetBox({}, {1, 2.1f, 0.2f}); });
  Appear({0, 0, 1});
  stage.Run(0.1);
  const Vector3 place = GuideTargets::Resolve("object:13")->position;
  EXPECT_NEAR(place.y, 0, 0.01f);
  // Standing half a metre before the door is near enough; standing right above it on the storey at
  // 3 m isn't, however small the distance seen from above.
  EXPECT_LT(GuideTargets::Away({0, 0, 3.5f}, place), 1);
  EXPECT_FALSE(GuideTargets::OnOneFloor({0, 3, 4}, place));
}

TEST_F(GuidesTest, ATaskAndAScriptNeverLeadToDifferentPlacesAtOnce) {
  Open(2);
  stage.Find("Eye").SetLocalPose({0, 1.6f, 0}, {}, One);
  Node& me = Appear({});
  // One target is far to the left and one far to the right, both behind the eye, so neither is in
  // view and the side of the arrow tells which of them is meant.
  RuntimeMadeObject::WithId("12")->node().SetPosition({-20, 0, -5});
  RuntimeMadeObject::WithId("31")->node().SetPosition({20, 0, -5});
  // Comparing the whole list also checks that there is just one arrow, not only where it points.
  const auto arrows = [&] {
    std::vector<std::string> ways;
    stage.Run(1);
    for (const Node* one : stage.Find("QueltGuideUI").children()) {
      if (one->name == "GuideArrow" && one->active())
        ways.emplace_back(one->Get<Box>()->anchoredPosition().x < 0 ? "left" : "right");
    }
    return ways;
  };
  using Ways = std::vector<std::string>;
  const Own<GuideHandle> task = QueltGuide::Show("object:12", {"arrow"}, {}, QueltGuide::Task);
  EXPECT_EQ(arrows(), Ways{"left"});
  const Own<GuideHandle> script = QueltGuide::Show("object:31", {"arrow"}, {}, QueltGuide::Script);
  EXPECT_EQ(arrows(), Ways{"right"}) << "it came last";
  // Only the player moves, to the script's target; the eye stays in the middle. The script's guide
  // has been reached, so the task's takes over again and its arrow still points left.
  me.SetPosition({20, 0, -5});
  EXPECT_EQ(arrows(), Ways{"left"}) << "one has been there";
}

TEST_F(GuidesTest, TheNearestItemStaysUntilAnotherIsClearlyNearer) {
  Open(2);
  Give("12", R"({"item":{"type":"apple"}})");
  Give("31", R"({"item":{"type":"apple"}})");
  stage.Run(0.2);
  Node &left = QueltItem::Find("12")->node(), &right = QueltItem::Find("31")->node();
  left.SetPosition({-2, 0, 0});
  right.SetPosition({2, 0, 0});
  Node& me = Appear({-0.1f, 0, 0});
  // At x = -0.1 the left apple is 1.9 m away and the right one 2.1 m, so the left one is chosen.
  // It is handed back below as the choice so far.
  const Node* shape = GuideTargets::Resolve("item:apple")->shape;
  EXPECT_EQ(shape, &left);
  me.SetPosition({0.1f, 0, 0});
  // At x = 0.1 the right one is nearer by 0.2 m, which isn't enough. Without this margin, small
  // steps around the middle would make the guide jump to and fro.
  EXPECT_EQ(GuideTargets::Resolve("item:apple", shape)->shape, &left);
  me.SetPosition({1, 0, 0});
  // At x = 1 it is 1 m against 3 m, so now the choice changes.
  EXPECT_EQ(GuideTargets::Resolve("item:apple", shape)->shape, &right);
  // Being the choice so far doesn't help an item that is no longer shown: the guide goes to the
  // other one although that is farther away.
  QueltItem::Find("31")->SetShown(false, false);
  CatchUp();
  EXPECT_EQ(GuideTargets::Resolve("item:apple", &right)->shape, &left);
}

}  // namespace
