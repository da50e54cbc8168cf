// Things that are moved in a room: who may move them, and where the others see them.
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "engine/physics/Body.h"
#include "tests/support/app/ElementsTest.h"

using Quelt::Editing::EditPose;

namespace {

// A thing as another client in the room hears of it.
struct Witness final : Object {
  // The listeners are attached before the view gets its id, so that nothing sent under that id
  // comes in while nobody is there to note it.
  Witness(Guest& guest, int32_t id) : view(Make<RoomView>(*guest.client)) {
    view->SetTaking(RoomView::Taking::RoomAnswers);
    view->Reading.Listen(this, &Witness::Read);
    view->calls.Add("RpcCurrentPose", this, &Witness::Current);
    view->calls.Add("RpcFrozenPose", this, &Witness::Frozen);
    view->SetId(id);
  }
  // The first byte says which parts follow, and they must be taken in the order they were written:
  // bit 1 brings position and rotation, bit 4 the size. A 3 therefore leaves the size alone, a 7
  // brings all three. Parts that don't come keep their last value, so the pose adds up over
  // several messages.
  void Read(StreamReader& values, const SentBy&) {
    flags.push_back(values.Next<uint8_t>());
    if (flags.back() & 1) {
      pose.Position = values.Next<Vector3>();
      pose.Rotation = values.Next<Quaternion>();
    }
    if (flags.back() & 4) pose.Scale = values.Next<Vector3>();
  }
  // Who spoke is kept as an actor number, with 0 when the call has no sender.
  void Current(Vector3 at, Quaternion turn, Vector3 size, bool held, const SentBy& by) {
    told = {at, turn, size};
    toldHeld = held;
    teller = by.sender ? by.sender->actor : 0;
  }
  void Frozen(Vector3 at, Quaternion turn, Vector3 size) { home = {at, turn, size}; }

  Own<RoomView> view;
  std::vector<int> flags;
  EditPose pose;
  // Both stay empty until the matching call arrives, so a test can tell "not told yet" from a pose
  // at the origin.
  std::optional<EditPose> told, home;
  bool toldHeld = false;
  int32_t teller = 0;
};

struct MovingThingsTest : ElementsTest {
  // The reference belongs to the object made for id "12". Waiting for the whole scene comes first,
  // since that object is looked up without a check.
  QueltNetworkTransform& Furnished() {
    Enter();
    Furnish();
    EXPECT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    return *RuntimeMadeObject::WithId("12")->node().Get<QueltNetworkTransform>();
  }
  static int32_t IdOf(const QueltNetworkTransform& thing) { return thing.node().Get<NetView>()->id(); }
  // The guest has to be in the room before the view is made. The witness takes the id of the view
  // on the thing's own node, and so hears what is sent for that thing.
  Own<Witness> See(Guest& guest, const QueltNetworkTransform& thing) {
    EXPECT_TRUE(Until([&] { return guest.In(); }));
    return Make<Witness>(guest, IdOf(thing));
  }
  bool Within(const std::function<bool()>& holds) { return Until(holds, 5); }
};

TEST_F(MovingThingsTest, OthersSeeWhatIsMovedAndHearNothingOfWhatRests) {
  QueltNetworkTransform& lamp = Furnished();
  Own<Witness> lena = See(Meet("lena"), lamp);
  // A condition that never holds just lets time pass. What arrives at the start is thrown away,
  // and only then does the silence count.
  Until([] { return false; }, 0.3);
  lena->flags.clear();
  Until([] { return false; }, 0.2);
  EXPECT_TRUE(lena->flags.empty());

  // The rotation is compared by its dot product, which leaves room for small rounding on the way;
  // the position has to match exactly.
  const Quaternion turned = Quaternion::Around(Up, 40);
  lamp.MoveTo({1, 2, 3}, turned, {2, 2, 2});
  ASSERT_TRUE(Within([&] { return lena->flags.size() == 3; }));
  EXPECT_EQ(lena->pose.Position, (Vector3{1, 2, 3}));
  EXPECT_GT(Dot(lena->pose.Rotation, turned), 0.9999f);
  EXPECT_EQ(lena->flags[0], 3);                                // its size is the same
  EXPECT_TRUE(lena->flags[1] == 39 || lena->flags[1] == 103);  // twice more when it has come to rest
  EXPECT_EQ(lena->flags[1], lena->flags[2]);

  // A thousandth of a unit is too little to be sent: the count stays at the three messages from
  // before.
  lamp.node().SetPosition({1, 2, 3.001f});  // a tremble
  Until([] { return false; }, 0.2);
  EXPECT_EQ(lena->flags.size(), 3u);
}

TEST_F(MovingThingsTest, WhatOneSeesElsewhereHasTheSizeThatAllSee) {
  QueltNetworkTransform& lamp = Furnished();
  Own<Witness> lena = See(Meet("lena"), lamp);
  ASSERT_TRUE(lamp.HasAuthority());
  lamp.PersonalPose = true;
  lamp.node().SetLocalPose({9, 0, 0}, {}, One * 3);
  // The size is awaited first. Once it has come, the check that x isn't 9 means something, as news
  // of this change has reached her.
  EXPECT_TRUE(Within([&] { return lena->pose.Scale == One * 3; }));
  EXPECT_NE(lena->pose.Position.x, 9);
}

TEST_F(MovingThingsTest, WhatOthersMoveIsFollowed) {
  Guest& lena = Come("lena");
  const int32_t id = PlaceAs(lena, "SceneMaker/LightPrefab", "12", 3);
  Own<RoomView> hers = Make<RoomView>(*lena.client);
  hers->SetId(id);
  EditPose pose{{3, 0, 2}, {}, {1, 1, 1}};
  // The lambda below reads pose and state by reference each time her view writes, so changing
  // these variables is all it takes to move the thing in her name. The 7 sends position, rotation
  // and size; state adds further bits.
  uint8_t state = 0;
  hers->Writing.Listen(&lena, [&](RoomList& values) {
    values = {static_cast<uint8_t>(7 | state), pose.Position, pose.Rotation, pose.Scale};
  });
  Enter();
  Furnish();
  // Both must hold before the next line, which uses the found view without a check.
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && NetView::Find(id); }));
  Node& node = NetView::Find(id)->node();
  auto& lamp = *node.Get<QueltNetworkTransform>();
  const auto at = [&](Vector3 place) { return Within([&] { return node.position() == place; }); };
  EXPECT_TRUE(at(pose.Position));
  EXPECT_FALSE(lamp.HasAuthority());
  lamp.MoveTo({9, 9, 9}, {}, One);  // not ours
  EXPECT_TRUE(at(pose.Position));

  pose.Position = {6, 0, 2};  // a way that is glided
  // Catching the node past 3 but short of 6 proves that it is on its way; it then ends exactly on
  // the target.
  ASSERT_TRUE(Within([&] { return node.position().x > 3; }));
  EXPECT_LT(node.position().x, 6);
  EXPECT_TRUE(at(pose.Position));
  pose.Position = {60, 0, 2};  // and one that is too far for it
  // The first place seen beyond 6 must already be 60, so nothing was shown in between.
  ASSERT_TRUE(Within([&] { return node.position().x > 6; }));
  EXPECT_EQ(node.position(), pose.Position);

  // In her hands it doesn't fall, and play has taken it away from where it belongs.
  auto& body = *node.Get<Body>();
  // This is the state the body gets back once she lets go: moved by physics, with gravity.
  lamp.RememberBodyState(true, false);
  EXPECT_FALSE(body.kinematic());
  // With the 7 this makes 31: bit 8 stands for held, bit 16 for displaced. The new place comes
  // along with them, yet the authored pose stays at 60, where the thing was before play took it.
  state = 8 | 16;
  pose.Position = {61, 0, 2};
  ASSERT_TRUE(Within([&] { return lamp.IsHeld(); }));
  EXPECT_TRUE(body.kinematic() && !body.gravity());
  EXPECT_TRUE(lamp.IsDisplaced());
  EXPECT_EQ(lamp.AuthoredPose().Position, (Vector3{60, 0, 2}));
  state = 0;
  ASSERT_TRUE(Within([&] { return !lamp.IsHeld() && !lamp.IsDisplaced(); }));
  EXPECT_TRUE(!body.kinematic() && body.gravity());
}

// What play does to a thing is never taken for what its makers did.
TEST_F(MovingThingsTest, AThingRemembersWhereItBelongs) {
  QueltNetworkTransform& lamp = Furnished();
  Own<Witness> lena = See(Meet("lena"), lamp);
  lamp.MoveTo({1, 0, 1}, {}, One);
  // The pose at the first mark is what is kept, so it has to come before the thing is moved. The
  // second call finds it at 5, 0, 5 and must not overwrite 1, 0, 1.
  lamp.MarkDisplaced();
  lamp.node().SetPosition({5, 0, 5});
  lamp.MarkDisplaced();  // it is away already
  EXPECT_EQ(lamp.AuthoredPose().Position, (Vector3{1, 0, 1}));
  ASSERT_TRUE(Within([&] { return lena->home && lena->pose.Position.x == 5; }));
  EXPECT_EQ(lena->home->Position, (Vector3{1, 0, 1}));
  EXPECT_TRUE(lena->flags.back() & 16);
  // Going back to the authored pose also ends the displacement, and bit 16 disappears from what
  // others hear.
  lamp.MoveTo(lamp.AuthoredPose());
  EXPECT_FALSE(lamp.IsDisplaced());
  EXPECT_EQ(lamp.node().position(), (Vector3{1, 0, 1}));
  ASSERT_TRUE(Within([&] { return !(lena->flags.back() & 16); }));
}

TEST_F(MovingThingsTest, WhoeverAsksForAThingGetsItUnlessItIsHeld) {
  QueltNetworkTransform& lamp = Furnished();
  Own<Witness> lena = See(Meet("lena"), lamp);
  int refused = 0;
  lena->view->Refused.Listen(lena.Get(), [&] { ++refused; });
  lamp.SetHeld(true);
  // The short wait lets the news of the hold spread before she asks; the same goes for the release
  // below.
  Until([] { return false; }, 0.1);
  lena->view->AskForIt();
  ASSERT_TRUE(Within([&] { return refused == 1; }));
  EXPECT_TRUE(lamp.HasAuthority());
  lamp.SetHeld(false);
  Until([] { return false; }, 0.1);
  lena->view->AskForIt();
  ASSERT_TRUE(Within([&] { return lena->view->IsMine() && !lamp.HasAuthority(); }));
}

TEST_F(MovingThingsTest, NobodyLosesSightOfThingsWhenALineDrops) {
  QueltNetworkTransform& lamp = Furnished();
  Guest& lena = Meet("lena");
  Own<Witness> seen = See(lena, lamp);
  lamp.MoveTo({1, 0, 1}, {}, One);
  ASSERT_TRUE(Within([&] { return seen->pose.Position.x == 1; }));

  // It is moved on while our line is down; somebody new has come meanwhile.
  Multiplayer::Client().line()->Break();
  // We must really be out before the next move, or it would be an ordinary one.
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  lamp.MoveTo({2, 0, 1}, {}, One);
  ASSERT_TRUE(Until([&] { return lena.client->IsMaster(); }));
  Own<Witness> newcomer = See(Meet("newcomer"), lamp);
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(Within([&] { return newcomer->pose.Position.x == 2 && seen->pose.Position.x == 2; }));

  // For somebody who is away the master speaks; what play was moving goes on with him.
  ASSERT_TRUE(Until([&] { return lena.client->IsMaster(); }));
  seen->view->AskForIt();
  ASSERT_TRUE(Within([&] { return !lamp.HasAuthority(); }));
  EditPose fan{{7, 0, 7}, {}, One};
  // 7 and 16 make 23: a full pose, marked as displaced.
  seen->view->Writing.Listen(
      &lena, [&](RoomList& values) { values = {uint8_t{7 | 16}, fan.Position, fan.Rotation, fan.Scale}; });
  ASSERT_TRUE(Within([&] { return lamp.node().position().x == 7; }));
  others.all.back()->client->Leave();  // so that we are the next to decide
  lena.patience = 1000;
  lena.client->line()->Break();
  // Authority comes to us with the thing still at 7, 0, 7, the last place she sent.
  ASSERT_TRUE(Within([&] { return lamp.HasAuthority(); }));
  EXPECT_EQ(lamp.node().position(), fan.Position);
  // Somebody who comes now was never told by her. Both poses have to come from us, which the
  // teller's number confirms.
  Own<Witness> late = See(Meet("late"), lamp);
  ASSERT_TRUE(Within([&] { return late->told && late->home; }));
  EXPECT_EQ(late->told->Position, fan.Position);
  EXPECT_EQ(late->teller, Multiplayer::Client().me().actor);
}

}  // namespace
