/*
 * Checks the life of nodes and components, their routines, poses, copies, scenes and templates by
 * driving a Program frame by frame. Most of it rests on the diary: components append their mark
 * and a letter for each call they get, and a test compares the whole text, so both the order and
 * the absence of calls are checked. The diary is shared and goes on growing, so it has to be
 * cleared before the stretch that a test wants to see.
 */
#include <gtest/gtest.h>

#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Off.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

std::string diary;

struct Writer : Component {
  std::string mark;
  Ref<Node> friendNode;
  Ref<Writer> writer;
  Event<> told;
  Action<> later;
  // A copy doesn't take this along but starts at zero.
  Live<int> heard;

  void OnCreate() override { diary += mark + "c "; }
  void OnEnable() override { diary += mark + "e "; }
  void OnStart() override { diary += mark + "s "; }
  void OnFrame() override { diary += mark + "f "; }
  void OnDisable() override { diary += mark + "d "; }
  void OnDestroy() override { diary += mark + "x "; }
  void Hear() { ++*heard; }

  Routine Count(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      diary += mark + std::to_string(i) + " ";
      co_await Seconds(1);
    }
    diary += mark + "end ";
  }
  Routine Twice() {
    co_await Count(1);
    co_await Count(1);
  }
  // Destroying the node doesn't cut the routine off at once: it runs on to its next wait and is
  // dropped there, so the last mark is not written.
  Routine EndsItself() {
    DestroyNow(node());
    diary += mark + "on ";
    co_await NextFrame();
    diary += mark + "never ";
  }
  // Builds a chain of routines that wait for one another, deep enough to show whether finishing or
  // dropping it uses up the stack.
  Routine Deep(int depth) {
    if (depth == 0) {
      co_await NextFrame();
    } else {
      co_await Deep(depth - 1);
    }
  }
};

struct LateWriter : Writer {
  // Puts its OnFrame behind that of a plain Writer. First starts are not sorted by it, as "lates
  // bs" below shows.
  static constexpr int Order = 10;
};

struct SceneTest : testing::Test {
  Program program{nullptr, ""};
  // Asks for the active scene, so the program has to be declared above it.
  Node& room = Scenes::Active().Add("Room");
  SceneTest() { diary.clear(); }
  Writer& Write(Node& node, std::string mark) {
    // The mark is set before OnCreate runs, so even the first entry carries it.
    return node.Add<Writer>([&](Writer& writer) { writer.mark = mark; });
  }
  std::string Frames(int count, double delta = 0.5) {
    diary.clear();
    for (int i = 0; i < count; ++i) program.Frame(delta);
    return diary;
  }
};

TEST_F(SceneTest, ComponentsLiveAsPromised) {
  Write(room, "a");
  EXPECT_EQ(diary, "ac ae ");
  EXPECT_EQ(Frames(2), "as af af ");
  room.AddChild("Box").Add<LateWriter>([](auto& writer) { writer.mark = "late"; });
  Write(room, "b");
  EXPECT_EQ(Frames(1), "lates bs af bf latef ");
  diary.clear();
  room.SetActive(false);
  EXPECT_EQ(diary, "ad bd lated ");
  // Destroy waits for the end of the coming frame: until then the tree can be switched on and
  // found, and it lives through one more round. Then all of it is disabled before the first
  // OnDestroy.
  Destroy(room);
  room.SetActive(true);
  EXPECT_EQ(Scenes::Find("Box"), room.children()[0]);
  Ref<Node> seen = room;
  diary.clear();
  program.Frame(0.1);
  EXPECT_EQ(diary, "af bf latef ad bd lated ax bx latex ");
  EXPECT_FALSE(seen);
}

TEST_F(SceneTest, WhatSeveralHoldOffGoesOnAfterTheLast) {
  Writer& writer = Write(room, "a");
  Frames(1);
  diary.clear();
  std::vector<Off> first, second;
  first.emplace_back(writer);
  second.emplace_back(writer);
  // One hold is left, so the writer stays off and the diary has a single "ad". Holds don't touch
  // the component's own switch, which is why enabled() still says true.
  first.clear();
  EXPECT_EQ(diary, "ad ");
  EXPECT_TRUE(writer.enabled());
  EXPECT_FALSE(writer.ActiveAndEnabled());
  EXPECT_TRUE(room.Copy().Get<Writer>()->ActiveAndEnabled()) << "a copy is held by nobody";
  writer.SetEnabled(false);
  // The last hold is gone, but the component's own switch was turned off in the meantime.
  second.clear();
  EXPECT_FALSE(writer.ActiveAndEnabled());
  second.emplace_back(writer);
  DestroyNow(writer);  // who holds it may end later
}

TEST_F(SceneTest, DestroyingNowEndsReferencesWithinTheCall) {
  Writer& writer = Write(room.AddChild("Box"), "a");
  Ref<Writer> seen = writer;
  DestroyNow(writer);
  EXPECT_FALSE(seen);
  EXPECT_TRUE(writer.Ended());
  EXPECT_EQ(writer.node().name, "Box");
  EXPECT_EQ(room.Below<Writer>(), nullptr);
  // The node outlives its component, so room and Box make two.
  EXPECT_EQ(room.TreeSize(), 2);
  DestroyNow(*room.Child("Box"));
  EXPECT_EQ(room.TreeSize(), 1);
}

TEST_F(SceneTest, CopiesPointIntoThemselves) {
  Writer& outside = Write(Scenes::Active().Add("Outside"), "o");
  Writer& first = Write(room, "a");
  Writer& second = Write(room.AddChild("Box"), "b");
  first.friendNode = second.node();
  first.writer = second;
  second.friendNode = outside.node();
  second.told.Listen(&first, &Writer::Hear);
  second.told.Listen(&outside, &Writer::Hear);
  second.later = {&first,
                  [writer = &first, text = std::string(40, 'x')] { *writer->heard += static_cast<int>(text.size()); }};
  first.heard = 7;

  Node& copy = room.Copy();
  Writer& firstCopy = *copy.Get<Writer>();
  Writer& secondCopy = *copy.Child("Box")->Get<Writer>();
  EXPECT_EQ(firstCopy.friendNode, &secondCopy.node());
  EXPECT_EQ(firstCopy.writer, &secondCopy);
  EXPECT_EQ(secondCopy.friendNode, &outside.node());
  EXPECT_EQ(*firstCopy.heard, 0);
  secondCopy.told();
  secondCopy.later();
  // One from Hear and 40 from the action, whose captured pointer was turned to the copy as well.
  // The outside listener hears nothing: unlike the node in friendNode, it isn't taken over.
  EXPECT_EQ(*firstCopy.heard, 41);
  EXPECT_EQ(*first.heard, 7);
  EXPECT_EQ(*outside.heard, 0);
  DestroyNow(room);
  EXPECT_EQ(firstCopy.writer, &secondCopy);
}

TEST_F(SceneTest, RoutinesWaitInGameTimeAndEndWithTheirNode) {
  Writer& writer = Write(room, "a");
  diary.clear();
  Ref<RunningRoutine> running = writer.Run(writer.Twice());
  EXPECT_EQ(diary, "a0 ");
  // Switching off the component leaves its routines running; switching off the node, further down,
  // ends them for good.
  writer.SetEnabled(false);
  Clock::SetScale(0);
  EXPECT_EQ(Frames(5, 0.25), "");
  Clock::SetScale(1);
  // Four quarters of a second end the first Count, and the second begins in the same frame.
  EXPECT_EQ(Frames(4, 0.25), "aend a0 ");
  room.SetActive(false);
  EXPECT_FALSE(running);
  room.SetActive(true);
  EXPECT_EQ(Frames(8, 0.25), "");
  EXPECT_TRUE(writer.Run(writer.Deep(10'000)));
  program.Frame(0.1);
  writer.Run(writer.Deep(10'000));  // dropped while it waits
  diary.clear();
  writer.Run(writer.EndsItself());
  // There is no "ad" because the writer was disabled already.
  EXPECT_EQ(diary, "ax aon ");
  EXPECT_EQ(Frames(2), "");
}

TEST_F(SceneTest, PosesFollowTheirParents) {
  struct Tracker : Component {
    int moved = 0;
    void OnMoved() override { ++moved; }
  };
  Node& arm = room.AddChild("Arm");
  Node& hand = arm.AddChild("Hand");
  Tracker& tracker = hand.Add<Tracker>();
  room.SetLocalPose({1, 0, 0}, Quaternion::Euler({0, 90, 0}), {2, 2, 2});
  hand.SetLocalPosition({0, 0, 1});
  // The turn takes local z to world x and the scale doubles it: 1 + 2 = 3.
  EXPECT_LT(Distance(hand.position(), {3, 0, 0}), 1e-5f);
  room.SetLocalPosition({5, 0, 0});
  room.SetLocalPosition({6, 0, 0});
  // Several changes have come together in one call, so OnMoved can't be used to count moves.
  EXPECT_EQ(tracker.moved, 1);
  // Leaving a parent keeps the pose in the world: x is 6 + 2 = 8, and the scale of 2 becomes the
  // hand's own. Keep::Local below keeps the local numbers instead, so the hand jumps.
  hand.SetParent(nullptr);
  EXPECT_LT(Distance(hand.position(), {8, 0, 0}), 1e-5f);
  EXPECT_LT(Distance(hand.localScale(), {2, 2, 2}), 1e-5f);
  hand.SetParent(&arm, Keep::Local);
  EXPECT_LT(Distance(hand.localPosition(), {8, 0, 0}), 1e-5f);
  hand.SetPosition({1, 2, 3});
  EXPECT_LT(Distance(hand.position(), {1, 2, 3}), 1e-5f);
}

TEST_F(SceneTest, ScenesTakeOverBetweenFrames) {
  Scenes::Add("Hall", [this](Scene& scene) { Write(scene.Add("Door"), "hall"); });
  Scenes::Add("Garden", [](Scene& scene) { scene.Add("Tree"); });
  Node& kept = Scenes::Active().Add("Kept");
  Scenes::Keep(kept);
  Write(room, "room");
  Ref<Node> old = room;
  Ref<SceneLoading> loading = Scenes::Load("Hall");
  // Holds the takeover back: progress stands at 0.9 and the old scene lives on until this is set
  // again.
  loading->mayTakeOver = false;
  Task<> loaded = loading->task();
  // Added to the old scene while the new one loads, it moves over instead of ending with room.
  Node& late = Scenes::Active().Add("Late");
  program.Frame(0.1);
  EXPECT_EQ(loading->progress, 0.9f);
  EXPECT_TRUE(old);
  EXPECT_EQ(Scenes::Find("Door"), nullptr);
  loading->mayTakeOver = true;
  // The takeover comes before the components' turn: room ends without another "roomf", and the
  // hall is made, started and run in this same frame.
  EXPECT_EQ(Frames(1), "roomd roomx hallc halle halls hallf ");
  EXPECT_TRUE(loaded.Done());
  EXPECT_FALSE(old);
  EXPECT_EQ(Scenes::Active().name, "Hall");
  EXPECT_EQ(&late.scene(), &Scenes::Active());
  EXPECT_EQ(Scenes::Find("Kept"), &kept);
  Scenes::Load("Garden", SceneMode::Added);
  program.Frame(0.1);
  EXPECT_EQ(Scenes::Active().name, "Hall");
  EXPECT_EQ(Scenes::All().size(), 2u);
  Scenes::Unload(*Scenes::Named("Garden"));
  program.Frame(0.1);
  EXPECT_EQ(Scenes::Find("Tree"), nullptr);
}

TEST_F(SceneTest, TemplatesSleepUntilTheyAreFilledIn) {
  Templates::Add("SceneMaker/Text", [this](Node& node) { Write(node, "t"); });
  Node* made = Templates::Make("SceneMaker/Text", &room);
  ASSERT_TRUE(made);
  // A template is made switched off, so its values can still be replaced before OnCreate sees
  // them.
  EXPECT_EQ(diary, "");
  EXPECT_EQ(made->name, "Text");
  made->Get<Writer>()->mark = "u";
  made->SetActive(true);
  EXPECT_EQ(diary, "uc ue ");
  EXPECT_EQ(Templates::Make("SceneMaker/Missing"), nullptr);
}

// Rests when it has worked; whoever changes something wakes it.
struct Sleeper : Component {
  std::string mark;
  Ref<Sleeper> wakes;
  void OnFrame() override { diary += mark + "f "; }
  void OnLateFrame() override {
    diary += mark + "l ";
    Rest();
    // Emptied before the call, so a wake is passed on once; otherwise two that wake one another
    // would never come to rest.
    if (Sleeper* other = std::exchange(wakes, nullptr).Get()) other->Wake();
  }
};

TEST_F(SceneTest, WhoRestsIsLeftAloneUntilSomethingWakesIt) {
  auto add = [&](std::string mark) -> Sleeper& { return room.Add<Sleeper>([&](Sleeper& made) { made.mark = mark; }); };
  Sleeper &a = add("a"), &b = add("b");
  EXPECT_EQ(Frames(3), "af bf al bl ");
  b.Wake();
  b.Wake();
  EXPECT_EQ(Frames(2), "bf bl ");
  b.wakes = &a;
  // When b wakes a, a's turn for OnFrame is over, so it gets the late one alone.
  b.Wake();
  EXPECT_EQ(Frames(1), "bf bl al ");  // in time for the frame under way
  EXPECT_EQ(Frames(1), "");
  a.wakes = &b;
  b.wakes = &a;
  a.Wake();
  // In the first frame b wakes a after a's late turn, so a runs in the second; by then both wakes
  // are used up and the third is empty.
  EXPECT_EQ(Frames(3), "af al bl af al ");  // two that wake one another don't hold the frame up
  room.SetActive(false);
  a.Wake();
  EXPECT_EQ(Frames(1), "");
  // Switching the node on wakes those that were at rest.
  room.SetActive(true);
  EXPECT_EQ(Frames(2), "af bf al bl ");
}

TEST_F(SceneTest, TemplatesAreExtendedByOthers) {
  auto extend = [](Node& made) { made.Add<Sleeper>().mark = "extended"; };
  // The extension is kept until the template itself is added, but doesn't count as a template.
  Templates::Extend("Lamp", extend);  // whoever comes first
  EXPECT_FALSE(Templates::Has("Lamp"));
  Templates::Add("Lamp", [](Node& made) { made.AddChild("Bulb"); });
  Node& lamp = *Templates::Make("Lamp");
  EXPECT_TRUE(lamp.Child("Bulb") && lamp.Get<Sleeper>());
  Templates::Extend("Lamp", [](Node& made) { made.AddChild("Shade"); });
  EXPECT_TRUE(Templates::Make("Lamp")->Child("Shade"));
}

}  // namespace
