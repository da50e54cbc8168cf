// Seats: whose place it is, and how one gets there and up again.
#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatTab.h"
#include "app/activity/zones/QueltZone.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/InteractionsManager.h"
#include "content/motions/BodyPlans.h"
#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Each place keeps a key of its own, whatever its index. Keys start as 0, 1, 2; without the first
// place, index 0 holds key 1 and index 1 holds key 2. That lets a sitter be tied to a place while
// others come and go.
TEST(SeatBlock, WhoSitsFartherAlongStaysThere) {
  SeatBlock block = *Record::Read<SeatBlock>(R"({"places":[{"p":[1,2]},{},{"yaw":90}]})", Record::Blocks);
  // A "p" of two numbers is no position, so the place falls back to the usual one.
  EXPECT_EQ(block.places[0].Local(), SeatPlace::Usual);
  block.Remove(0);
  EXPECT_EQ(block.KeyOf(0), 1);
  EXPECT_EQ(block.KeyOf(1), 2);
  // The new key is one above the highest still there: index 2 gets 3, since 2 is taken.
  block.Add({});
  EXPECT_EQ(block.KeyOf(2), 3);
  block.Remove(2);
  EXPECT_EQ(block.KeyOf(1), 2);
  SeatBlock fresh;
  fresh.Add({});
  // An untouched place is written out in full, with its height of 0.45, its yaw and "all" as who
  // may sit.
  EXPECT_EQ(Record::Write(fresh, Record::Blocks), R"({"places":[{"p":[0.0,0.45,0.0],"yaw":0.0}],"who":"all"})");
  // Positions are kept to three decimals: 0.4499999 becomes 0.45, and 0.0625, which lies halfway,
  // becomes 0.062.
  fresh.places[0].SetLocal({0.12345f, 0.4499999f, 0.0625f});
  EXPECT_EQ(fresh.places[0].Local(), (Vector3{0.123f, 0.45f, 0.062f}));
}

// "12" has two places, which look along z. A closed zone lies behind it.
struct SeatsTest : LearnersTest {
  // Whoever walks and sits here. Each test sets it after the room is open.
  Ref<Node> me;
  // Collects the place from each Changed call, with a space after it: "0 -1 " means sat down on
  // place 0, then got up.
  std::string told;
  // What is passed as "more" lands inside the seat's own braces, right after the places, so it
  // must begin with a comma. "with" becomes the value of "useWith".
  void Open(const char* more = "", const char* with = "") {
    TP level = Level();
    level.Lumieres[0].properties = std::string(R"({"useWith":")") + with +
                                   R"(","seat":{"places":[{"p":[0,0.45,0]},{"p":[0.6,0.45,0]}])" + more + "}}";
    level.Lumieres[0].ScaleX = level.Lumieres[0].ScaleY = level.Lumieres[0].ScaleZ = "1";
    // A copy of the first text becomes the zone. It needs an id of its own, by which a test can
    // find it and switch it.
    TPTexte zone = level.Textes[0];
    zone.randomNumber = zone.Id = "21";
    zone.PositionX = "0";
    zone.PositionZ = "-2";
    zone.RotationY = "0";
    zone.properties = R"({"zone":{"shape":{"size":[30,0.5,3]},"effects":{"keepOut":{"on":true,"admins":"same"}}}})";
    level.Textes.push_back(zone);
    Enter();
    Furnish(level);
    // Seat() takes the first seat present without looking, so nothing may touch it before one is
    // there.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltSeat::Present().empty(); }));
    // With the seat at the origin and unscaled, the places in the record can be read as positions
    // in the room.
    Seat().node().SetLocalPose({}, {}, One);
    // The box is 1 high and centred at -0.5, so its top, where people walk, is at 0.
    stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
    QueltSitting::Changed->Listen(
        Action<SeatPlaces&, int>([this](SeatPlaces&, int place) { told += std::to_string(place) + " "; }));
  }
  // For tests that call Enter() without furnishing a level. It has the same id "12" and one place,
  // so its first place is "12:0" here too.
  void PutBench() {
    RuntimeMadeObject& bench = stage.Add("Bench").Add<RuntimeMadeObject>();
    bench.objectApiID = "12";
    QueltRecords::Adopt(bench, R"({"seat":{"places":[{}]}})");
  }
  static QueltSeat& Seat() { return *QueltSeat::Present()[0]; }
  bool Sits() { return QueltSitting::phase() == QueltSitting::Phase::Seated; }
};

TEST_F(SeatsTest, OneWalksThereSitsDownAndGetsUp) {
  Open();
  me = SomebodyWhoWalks(stage, {0.5f, 0, 1.5f});
  ASSERT_TRUE(Seat().Available(0));
  Seat().Toggle(0);
  // The claim is the object's id and the place's key. The others can read it before anybody has
  // sat down.
  EXPECT_EQ(Net::Info(Net::Me(), "seat"), "12:0") << "theirs from the first step on";
  // Whoever has claimed one place isn't offered the one beside it.
  EXPECT_FALSE(Seat().Available(1));
  // At most 20 steps of half a second: ten seconds to walk there and sit down.
  for (int i = 0; i < 20 && !Sits(); ++i) stage.Run(0.5);
  ASSERT_TRUE(Sits());
  auto& reactions = me->Below<Animator>()->node().Add<InteractionsManager>();
  stage.Frame();
  reactions.PlayReaction(BodyPlans::Wave);
  stage.Run(1);
  EXPECT_EQ(me->Below<Animator>()->GetInt("Status"), BodyPlans::SeatHeld) << "no reaction lifts them off their seat";
  EXPECT_LT(std::abs(me->position().x), 0.05f);
  Seat().node().SetPosition({1, 0, 0});
  stage.Run(1);
  EXPECT_NEAR(me->position().x, 1, 0.05f) << "whoever moves the seat takes them along";

  // Another place goes: they stay.
  SeatBlock block = Seat().block();
  // Index 1 goes and key 0 stays, so the sitter's claim "12:0" still names a place.
  block.Remove(1);
  QueltRecords::Change(Seat(), [&](auto& now) { now = block; });
  stage.Run(0.2);
  EXPECT_TRUE(Sits());
  const auto pressForward = [&] {
    stage.Hold(Key::W);
    stage.Run(0.2);
    stage.Hold(Key::W, false);
  };
  // The lock is held under the seat's address, and must be dropped with the same one.
  QueltMoveLock::Hold(&Seat());
  pressForward();
  EXPECT_TRUE(Sits()) << "a window is open, where the key means something else";
  QueltMoveLock::Drop(&Seat());
  pressForward();
  // Getting up takes time: right after the key they are still rising, so what follows waits four
  // seconds.
  EXPECT_EQ(QueltSitting::phase(), QueltSitting::Phase::Rise);
  stage.Run(4);
  // Moving the seat and changing its record told nobody anything: there was one sitting down and
  // one getting up.
  EXPECT_EQ(told, "0 -1 ");
  EXPECT_EQ(Net::Info(Net::Me(), "seat"), "");
  EXPECT_EQ(me->Below<Animator>()->GetInt("Status"), 0);
  const Vector3 before = me->position();
  stage.Hold(Key::W);
  stage.Run(0.5);
  EXPECT_GT(Distance(me->position(), before), 0.5f) << "they walk again";
}

TEST_F(SeatsTest, WhoseSeatGoesStandsWhereItHadCarriedThem) {
  Open();
  me = SomebodyWhoWalks(stage, {0, 0, 1.5f});
  Seat().Toggle(0);
  for (int i = 0; i < 20 && !Sits(); ++i) stage.Run(0.5);
  ASSERT_TRUE(Sits());
  // The seat moves in steps, with half a second each time for the sitter to follow.
  for (float x : {1.5f, 3.0f, 4.5f, 6.0f}) {
    Seat().node().SetPosition({x, 0, 0});
    stage.Run(0.5);
  }
  ASSERT_TRUE(Sits());
  DestroyNow(Seat().node());
  stage.Run(0.5);
  EXPECT_EQ(QueltSitting::phase(), QueltSitting::Phase::None);
  // They began at x = 0, more than six away, so being within 1.5 shows that they weren't put back
  // where they had sat down.
  EXPECT_LT(Distance(me->position(), {6, 0, 0}), 1.5f);
}

// One bumps into a chair as into a box.
TEST_F(SeatsTest, ItsMakerPutsAPlaceWhereTheyLook) {
  Open();
  Node& chair = Seat().node();
  // The look must get past this box. From the eye it would be met at its front, at about y 0.63
  // and z 0.25, while the point meant lies on the board inside, at z 0.1.
  chair.Add<Collider>().SetBox({0, 0.5f, 0}, {0.5f, 1, 0.5f});
  for (const auto& [place, size] : {std::pair{Vector3{0, 0.45f, 0}, Vector3{0.5f, 0.05f, 0.5f}},
                                    {Vector3{0, 0.75f, -0.25f}, Vector3{0.5f, 0.6f, 0.05f}}}) {
    Node& part = chair.AddChild("Part");
    part.SetLocalPose(place, {}, size);
    part.Add<MeshRenderer>().SetMesh(Mesh::Box());
  }
  const Vector3 eye{0, 1.6f, 1.2f};
  // The board is 0.05 thick around 0.45, so its top is at 0.475: that is the point looked at.
  stage.Find("Eye").SetLocalPose(eye, Quaternion::Looking(Vector3{0, 0.475f, 0.1f} - eye), One);
  EditMode::editors->Add([] { return true; });
  QueltInspectorTabs::chosen = [] { return &Seat().element(); };
  stage.Run(0.5);
  QueltInspectorTabs::Open(QueltSeat::Kind);
  stage.Run(0.5);
  stage.Click("Place_0/Head/Here");
  stage.Run(0.2);
  // The place ends up 0.1 above the point looked at: 0.475 becomes 0.575.
  EXPECT_LT(Distance(Seat().block().places[0].Local(), {0, 0.575f, 0.1f}), 0.01f);
}

// A sheet lies on the floor before the seat. Whoever looks that way sees both, and the seat is higher.
TEST_F(SeatsTest, WhatLiesBeforeASeatIsMeantFirst) {
  Open();
  Node& sheet = stage.Add("Sheet");
  sheet.SetPosition({0, 0.1f, 0.75f});
  sheet.Add<QueltInteractable>();
  me = SomebodyWhoWalks(stage, {0, 0, 1.5f});
  const Vector3 eye = me->position() + Up * 1.6f;
  QueltViewer::Eye()->SetPosition(eye);
  QueltViewer::Eye()->SetRotation(Quaternion::Looking(Seat().PlacePoint(0) - eye));
  // Gives the name of what is in focus after a second, or nothing if there is no focus.
  const auto offered = [&] {
    stage.Run(1);
    const QueltInteractable* focused = QueltInteractable::Focused();
    return focused ? focused->node().name : "";
  };
  EXPECT_EQ(offered(), "Sheet");
  // With the sheet gone and the same look, the seat's place gets the focus, so only the sheet had
  // kept it away.
  Destroy(sheet);
  EXPECT_EQ(offered(), "SeatPlace_0");
}

// By E, nobody means the chair behind a table with something on it. By a click they do.
TEST_F(SeatsTest, AClickedSeatIsMeantWhateverLiesBeforeIt) {
  Open("", "both");
  // The box reaches from 0.15 to 0.65 in height and so encloses the place at 0.45.
  Seat().node().AddChild("Box").Add<Collider>([](Collider& box) { box.SetBox({0, 0.4f, 0}, One * 0.5f); });
  Node& sheet = stage.Add("Sheet");
  sheet.SetPosition({0, 0.1f, 0.75f});
  sheet.Add<QueltInteractable>();
  me = SomebodyWhoWalks(stage, {0, 0, 1.5f});
  const Vector3 eye = me->position() + Up * 1.6f;
  // Both must look the same way: the viewer's eye for the focus, and the camera for the pixel that
  // is clicked below.
  for (Node* sees : {QueltViewer::Eye(), &Camera::Main()->node()}) {
    sees->SetPosition(eye);
    sees->SetRotation(Quaternion::Looking(Seat().PlacePoint(0) - eye));
  }
  stage.Run(1);
  ASSERT_TRUE(QueltInteractable::Focused());
  EXPECT_EQ(QueltInteractable::Focused()->node().name, "Sheet");
  const Vector3 pixel = Camera::Main()->ToScreen(Seat().PlacePoint(0));
  stage.ClickAt({pixel.x, pixel.y});
  stage.Run(0.5);
  // Being on the way is enough: the click has reached the seat though the sheet had the focus.
  EXPECT_NE(QueltSitting::phase(), QueltSitting::Phase::None);
}

TEST_F(SeatsTest, NobodyIsOfferedASeatBehindAClosedZone) {
  Open();
  // They stand inside the zone, which is centred at z = -2, and the seat is outside.
  me = SomebodyWhoWalks(stage, {0, 0, -2.6f});
  EXPECT_FALSE(Seat().Available(0));
  // Only the zone changes here, so it alone had made the seat unavailable.
  ZoneState::SetOn(QueltZone::Get("21"), false);
  EXPECT_TRUE(Seat().Available(0));
  QueltRecords::Change(Seat(), [](auto& now) { now = {.places = {{}}, .who = "role:cook"}; });
  EXPECT_FALSE(Seat().Available(0)) << "only for cooks";
}

TEST_F(SeatsTest, ASeatForHostsIsAlsoThereForWhoeverMakesTheSpace) {
  Open(R"(,"who":"host")");
  me = SomebodyWhoWalks(stage, {0, 0, 1});
  EXPECT_FALSE(Seat().Available(0)) << "they only play here";
  PlainWorld::LetWrite(backend.service, 42, "tester");
  // The new right has to arrive from the service first, so this waits for it.
  EXPECT_TRUE(Until([] { return Seat().Available(0); }));
}

TEST_F(SeatsTest, WhoIsPutElsewhereGetsUpFirst) {
  Open();
  me = SomebodyWhoWalks(stage, {0, 0, 1});
  Seat().Toggle(0);
  for (int i = 0; i < 20 && !Sits(); ++i) stage.Run(0.5);
  PlayerMovement::Instance()->changeMyPosition({9, 0, 9});
  stage.Run(0.2);
  EXPECT_EQ(QueltSitting::phase(), QueltSitting::Phase::None);
  EXPECT_NEAR(me->position().x, 9, 0.1f);
  // Being moved skips the slow rise, but listeners are still told that the place is free. The 0
  // also shows that they had really sat down.
  EXPECT_EQ(told, "0 -1 ");
}

TEST_F(SeatsTest, WhoBeginsToEditOnTheWayThereStaysOnTheirFeet) {
  Open();
  me = SomebodyWhoWalks(stage, {0.5f, 0, 3});
  Seat().Toggle(0);
  stage.Run(0.3);
  // If they were already seated, the rest would test something else.
  ASSERT_EQ(QueltSitting::phase(), QueltSitting::Phase::Walk);
  EditMode::editors->Add([] { return true; });
  stage.Run(0.2);
  EXPECT_EQ(QueltSitting::phase(), QueltSitting::Phase::None);
  // The claim was made with the first step, so giving up on the way must take it back.
  EXPECT_EQ(Net::Info(Net::Me(), "seat"), "");
}

TEST_F(SeatsTest, WhoWasInTheRoomFirstHasTheSeat) {
  Guest& lena = Come("lena");
  lena.patience = 1000;
  Enter();
  PutBench();
  me = SomebodyWhoWalks(stage, {0, 0, 1});
  Seat().Toggle(0);
  // Both now claim "12:0". The later claim wins, because Lena was in the room first, and whoever
  // was on the way there gives up.
  lena.client->SetProperties(lena.client->me(), {{"seat", "12:0"}});
  EXPECT_TRUE(Until([] { return QueltSitting::phase() == QueltSitting::Phase::None; }));
  EXPECT_FALSE(Seat().Available(0));
  EXPECT_TRUE(Seat().Taken(0));
  lena.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena.client->place().actor)); }));
  EXPECT_TRUE(Seat().Taken(0)) << "a dropped line frees no chair";
}

// Their program had ended while they sat there. The room keeps that place for a minute.
TEST_F(SeatsTest, WhoComesBackFindsTheirOwnSeatFree) {
  // The same name as the one who enters below: for the room these are two guests, for the seat one
  // person.
  Guest& before = Come("tester");
  before.patience = 1000;
  before.client->SetProperties(before.client->me(), {{"seat", "12:0"}});
  Enter();
  PutBench();
  ASSERT_TRUE(Until([&] { return Seat().Taken(0); }));
  before.client->line()->Break();
  // Unlike Lena's seat above, this one frees itself when the line breaks, because the claim left
  // behind is their own.
  EXPECT_TRUE(Until([&] { return !Seat().Taken(0); }));
  me = SomebodyWhoWalks(stage, {0, 0, 1});
  Seat().Toggle(0);
  EXPECT_TRUE(Until([&] { return Sits(); }));
  CatchUp();
  // The older guest was in the room first, but that doesn't turn the same person out of the seat.
  EXPECT_TRUE(Sits());
}

}  // namespace
