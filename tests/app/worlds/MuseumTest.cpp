// What people do together in the museum.
#include "app/activity/results/NewSession.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/RoomTool.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/CutManager.h"
#include "app/worlds/museum/LaserActivator.h"
#include "app/worlds/museum/LaserBeam.h"
#include "app/worlds/museum/Museum.h"
#include "app/worlds/museum/Pin.h"
#include "app/worlds/museum/PinsManager.h"
#include "app/worlds/museum/PoemWindow.h"
#include "app/worlds/museum/RefractiveSurface.h"
#include "app/worlds/museum/SDK_Poesie_AudioPlayerManager.h"
#include "app/worlds/museum/SDK_Poesie_SpeakerManager.h"
#include "app/worlds/museum/Scissor.h"
#include "base/Rects.h"
#include "engine/render/Camera.h"
#include "tests/support/app/Learners.h"

namespace {

using Net = Quelt::Creator::QueltCreatorNet;
using Quelt::Creator::NewSession;

// Mila is the person at this device, and `learners` brings the others into her room. `learners` is
// built from `mila`, so `mila` has to be declared first. The tests enter, act through Mila or a
// guest's client, and then wait for a state with Until instead of counting on a fixed moment.
struct MuseumTest : testing::Test {
  Visitor mila;
  Learners learners{mila};

  // The room outlives its people for a while. The next test finds it as it was at first.
  void TearDown() override {
    // The guests go first, and Mila then waits up to 5 seconds to become master before she writes
    // the room's values. The four entries are emptied while she is still in the room. After GoHome
    // there would be no room to write to.
    for (auto& guest : learners.guests) guest->client->Leave();
    Until([] { return Multiplayer::Client().IsMaster(); }, 5);
    Net::SetRoomInfo({{"wd.bowling", {}}, {"wd.ribbon", {}}, {"wd.laser", {}}, {"museum.listens", {}}});
    mila.Run(0.3);
    mila.GoHome();
  }
  // The three conditions run in this order and stop at the first that fails. Museum::Instance
  // comes last because Lane() and several tests dereference it at once. Tests call this again
  // after GoHome, so it must not assume a first visit.
  bool Enter() {
    return mila.EnterReadyMade("Museum") && mila.Appear() && mila.Until([] { return Museum::Instance.Get(); });
  }
  // Looked up on each call, so it also gives the right lane after the museum was left and entered
  // again. A reference kept from an earlier visit wouldn't.
  static PinsManager& Lane() { return *Museum::Instance->node().Below<PinsManager>(); }
  static Vector3 Feet() { return PlayerMovement::Instance()->node().position(); }
  // The height of `look` is dropped, so the avatar turns about the vertical and doesn't tilt. The
  // two places must differ in x or z, or there is no direction to look in.
  static void Stand(Vector3 feet, Vector3 look) {
    PlayerMovement::Instance()->changeMyPosition(feet);
    PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking(Vector3{look.x - feet.x, 0, look.z - feet.z}));
  }
  bool Until(const std::function<bool()>& holds, double seconds = 30) { return learners.Until(holds, seconds); }
  // Takes the ball, and rolls it a few degrees beside the middle of the pins.
  void Roll(float beside) {
    // The ball has to be offered before it can be taken, and this waits for that after an earlier
    // throw. The assertions here end just this helper, not the test that called it, so each caller
    // then waits for a result of the throw.
    QueltSceneProp& ball = Lane().Ball().Prop();
    ASSERT_TRUE(Until([&] { return ball.Offered(); }));
    // The pins lie towards negative x from here, so 0.4 along positive x puts Mila behind the
    // ball. With `beside` at 20 the camera is later set to -90 + 20 = -70 degrees.
    Stand(Lane().Ball().startPos + Vector3{0.4f, -0.1f, 0}, WorldPlan::Place("pins").position);
    mila.Run(0.2);
    ball.TakeInFront();
    CameraOrbit::Current()->xDeg = -90 + beside;  // it rolls where one looks, however the avatar stands
    mila.Run(0.6);
    ASSERT_TRUE(ball.HeldHere());
    ball.Pressed();
  }
};

// Another person's device that moves ball and pins.
struct Bowler {
  // The views belong to the guest's client and carry the ids of Mila's ball and pins, so what they
  // write arrives at her ball and pins. Tests steer them by changing `place`, `velocity` and
  // `fallen` afterwards. The listeners keep `this`, so a Bowler must stay at its address.
  Bowler(Guest& guest, const PinsManager& lane) {
    const auto take = [&](int32_t id) {
      auto view = Make<RoomView>(*guest.client);
      view->SetId(id);
      view->GiveTo(guest.actor());
      return view;
    };
    ball = take(lane.Ball().node().Get<NetView>()->id());
    pins = take(lane.node().Get<NetView>()->id());
    place = lane.Ball().startPos;
    // Taken once and not updated. After a new frame has begun, this device still writes the old
    // number, which the first bowling test relies on.
    frame = lane.Game().frame;
    // The order and the types of these values are what the other side reads, so they can't be
    // rearranged here alone. `velocity` doesn't move `place`; a test that wants motion sets both.
    ball->Writing.Listen(
        ball.Get(), [this](RoomList& values) { values = {place, Quaternion{}, velocity, int32_t{0}, uint8_t{0}}; });
    for (const Ref<Pin>& pin : lane.pins()) stands.push_back(pin->startPos);
    // First the frame and a byte, then a position and a rotation for each pin. Pins stay at their
    // starting places and just tip over. With `fallen` at 3, pins 0, 1 and 2 are turned by 90
    // degrees and the others by 0.
    pins->Writing.Listen(pins.Get(), [this](RoomList& values) {
      values = {frame, uint8_t{0}};
      for (size_t i = 0; i < stands.size(); ++i) {
        values.emplace_back(stands[i]);
        values.emplace_back(Quaternion::Around(Forward, static_cast<int>(i) < fallen ? 90.0f : 0.0f));
      }
    });
  }
  Own<RoomView> ball, pins;
  Vector3 place, velocity;
  std::vector<Vector3> stands;
  int32_t frame = 0;
  int fallen = 0;
};

// Mila throws, the guest finishes or follows, and the pins change hands twice. The number of pins
// Mila fells is left open, so later expectations are derived from `strike`.
TEST_F(MuseumTest, TwoPeopleBowlInTurn) {
  ASSERT_TRUE(Enter());
  ASSERT_TRUE(learners.Come(1));
  PinsManager& lane = Lane();
  const Vector3 start = lane.Ball().startPos;
  mila.Run(2);
  EXPECT_EQ(lane.Fallen(), 0);

  Roll(20);  // the aim is bent onto the pins
  ASSERT_TRUE(Until([&] { return lane.Fallen() > 0; }, 10)) << "how many is luck";
  EXPECT_FALSE(lane.Ball().Prop().Offered()) << "it comes back by itself";
  ASSERT_TRUE(Until([&] { return lane.Game().returns == 1; }, 40));
  EXPECT_TRUE(Until([&] { return Distance(lane.Ball().node().position(), start) < 0.05f; }, 5));
  // Frames count from 0. A strike closes frame 0 at once and leaves no open throw; otherwise the
  // frame stays 0 with one throw in it.
  const bool strike = lane.Game().frame == 1;
  EXPECT_EQ(lane.Game().throws.size(), strike ? 0u : 1u);

  // The other one fells all that stand. Her device hasn't stood them up when the next frame begins.
  Bowler lena(*learners.guests.all[0], lane);
  lena.fallen = BowlingState::Pins;
  lena.place = start + Vector3{-11, 0, 0};
  const int32_t frame = lane.Game().frame;
  ASSERT_TRUE(Until([&] { return lane.Game().frame == frame + 1; }));
  // After a strike her throw is the first of a new frame, so felling the whole set gives another
  // 'X'. Otherwise it is the second throw of Mila's frame and gives '/'.
  EXPECT_EQ(lane.Game().marks.back().back(), strike ? 'X' : '/');
  // During these 5 seconds the guest goes on writing the old frame number with the whole set
  // lying. The frame must not advance again from that.
  mila.Run(5);
  EXPECT_EQ(lane.Game().frame, frame + 1) << "counted twice";
  EXPECT_EQ(lane.Fallen(), BowlingState::Pins);

  lena.place = start;
  ASSERT_TRUE(Until([&] { return Distance(lane.Ball().node().position(), start) < 0.05f; }, 5));
  lane.Ball().Prop().TakeInFront();  // now they are Mila's again, and stand
  EXPECT_TRUE(Until([&] { return lane.Fallen() == 0; }, 5));
  mila.Run(3);
  EXPECT_EQ(lane.Fallen(), 0);

  const int32_t returns = lane.Game().returns;
  Roll(20);
  ASSERT_TRUE(Until([&] { return lane.Game().returns > returns; }, 40));
  NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return lane.Fallen() == 0 && lane.Game().marks.empty(); }, 5));
}

// Covers the reach of the scissors, the time a cut takes, the reset by a new session, and the
// state found on a second visit. The guest stays in the room throughout, so the room lives on
// while Mila is at home.
TEST_F(MuseumTest, ScissorsCutTheRibbonAndTheDoorOpens) {
  ASSERT_TRUE(Enter());
  ASSERT_TRUE(learners.Come(1));
  Node &scissors = WorldPlan::Piece("scissors"), &leaf = WorldPlan::Piece("door leaf");
  const CutManager& ribbon = *CutManager::Instance;
  const Vector3 closed = leaf.position();
  auto& cutting = *scissors.Get<Scissor>();
  const Bounds area = ribbon.Area().bounds();
  // `away` is measured along x from the near face of the ribbon's area, at the middle of its
  // height and depth. Gravity is off so that the scissors stay there while the cut runs.
  const auto snip = [&](float away) {
    scissors.SetPosition({area.min.x - away, area.center().y, area.center().z});
    scissors.Get<Body>()->SetGravity(false);
    cutting.Snip();
  };
  // 1.25 is too far and 1.19 is near enough, so the limit of the reach lies between them. A change
  // to that reach needs both numbers looked at.
  snip(1.25f);
  mila.Run(1.5);
  EXPECT_FALSE(ribbon.hasCut());
  snip(1.19f);
  mila.Run(0.5);
  // By the check below, 0.5 + 0.7 = 1.2 seconds have passed since the first snip near the ribbon,
  // but 0.7 since this one. The ribbon is still whole because the time runs from the later snip.
  cutting.Snip();
  mila.Run(0.7);
  EXPECT_FALSE(ribbon.hasCut()) << "the second snip began anew";
  ASSERT_TRUE(Until([&] { return ribbon.hasCut(); }, 5));
  EXPECT_FALSE(WorldPlan::Piece("ribbon").active());
  EXPECT_TRUE(Until([&] { return Distance(leaf.position(), closed) > 0.5f; }, 10));
  NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return leaf.position() == closed && WorldPlan::Piece("ribbon").active(); }, 5));
  // Cuts without the scissors, which shows that the ribbon can be cut again after the reset.
  ribbon.OnCut();
  EXPECT_TRUE(Until([&] { return Distance(leaf.position(), closed) > 0.5f; }, 10));

  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(Enter());
  // `ribbon` and `leaf` belong to the first visit, so both are looked up anew. `closed` is a
  // copied position and can still be compared with.
  EXPECT_TRUE(CutManager::Instance->hasCut());
  EXPECT_TRUE(mila.Until([&] { return Distance(WorldPlan::Piece("door leaf").position(), closed) > 0.5f; }, 5));
}

// A click on the thing does what its key does.
TEST_F(MuseumTest, WhoeverStandsBeforeSomethingUsesIt) {
  ASSERT_TRUE(Enter());
  mila.Run(1);
  // Stands 1.3 from the thing and looks back at it. For a side of (1, 0, 0) the angle is atan2(-1,
  // 0), which is -90 degrees.
  const auto standBeside = [&](const Node& thing, Vector3 side) {
    const Vector3 place = thing.position() + side * 1.3f;
    PlayerMovement::Stand({place.x, 0.05f, place.z}, std::atan2(-side.x, -side.z) * ToDegrees);
    mila.Run(2);
  };
  Node& laser = WorldPlan::Piece("laser");
  standBeside(laser, Right);
  mila.stage.Press(Key::E);
  EXPECT_TRUE(Until([&] { return laser.Get<LaserActivator>()->isActive(); }, 3));

  QueltPointerMode::SetFreeCursor(true);
  // The place in the world becomes a pixel at the moment of the click, so the camera must have
  // come to rest. standBeside has run 2 seconds for that.
  const auto click = [&](Vector3 place) {
    const Vector3 seen = QueltViewer::Camera()->ToScreen(place);
    mila.stage.ClickAt({seen.x, seen.y});
    mila.Run(1);
  };
  for (const char* name : {"scissors", "ball"}) {
    Node& thing = WorldPlan::Piece(name);
    standBeside(thing, Right);
    click(QueltSight::DrawnArea(&thing).center());
    EXPECT_TRUE(thing.Get<QueltSceneProp>()->HeldHere()) << name;
    // Empties the hand again, so that the second thing is tried under the same conditions as the
    // first.
    QueltSceneProp::AllHome();
  }
  const Node& stone = Museum::Instance->node().Below<PoemWindow>()->node();
  standBeside(stone, stone.forward());
  click(stone.Child("PrintedWords")->position());
  EXPECT_TRUE(Quelt::Creator::CreatorModal::AnyInPlay());
}

TEST_F(MuseumTest, KeysCutTheRibbonUnlessSomebodyTypes) {
  ASSERT_TRUE(Enter());
  mila.Run(1);
  mila.stage.Click("ToolRail/Chat");
  mila.Run(0.5);
  // Without this, the ribbon could stay whole below just because the chat never had the focus.
  ASSERT_TRUE(Quelt::Editing::EditTypingFocus::Active());
  mila.stage.Press(Key::LeftControl, Key::O);
  mila.Run(0.5);
  EXPECT_FALSE(CutManager::Instance->hasCut());
  mila.stage.Click("MainSceneUI/Chat/BG/Close");
  mila.Run(0.5);
  mila.stage.Press(Key::LeftControl, Key::O);
  EXPECT_TRUE(mila.Until([] { return CutManager::Instance->hasCut(); }, 5));
}

// The guest asks the master by message, Mila toggles directly, and a later visit finds the same
// path. The guest stays while Mila is away, which keeps the room alive.
TEST_F(MuseumTest, TheLaserIsTheSameForEverybody) {
  ASSERT_TRUE(Enter());
  ASSERT_TRUE(learners.Come(1));
  auto& laser = *WorldPlan::Piece("laser").Get<LaserActivator>();
  EXPECT_TRUE(laser.Beam().Paths().segments.empty());
  learners.guests.all[0]->client->post.Raise(70, RoomList{"world.laser", "on"}, Protocol::To::Master);
  ASSERT_TRUE(Until([&] { return !laser.Beam().Paths().segments.empty(); }));
  // A reference, so after later toggles it shows the marks of the new path.
  const auto& marks = laser.Beam().Paths().marks;
  ASSERT_GE(marks.size(), 2u);
  // Into the block and out of it again: it goes on in its old direction.
  EXPECT_TRUE(marks[0].refracted && marks[1].refracted);
  // Inside the block the ray runs nearer to the perpendicular. With a refractive index of 1.5, for
  // example, 30 degrees outside become about 19.5 inside and 30 again on leaving through a
  // parallel face.
  EXPECT_LT(marks[0].angleOut, marks[0].angleIn);
  EXPECT_NEAR(marks[1].angleOut, marks[0].angleIn, 0.01f);
  laser.Toggle();
  EXPECT_TRUE(Until([&] { return laser.Beam().Paths().segments.empty(); }, 5));
  laser.Toggle();
  EXPECT_TRUE(Until([&] { return laser.isActive(); }, 5));
  NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return !laser.isActive() && laser.Beam().Paths().segments.empty(); }, 5));
  mila.Run(0.5);  // other glass is chosen
  laser.Toggle();
  ASSERT_TRUE(Until([&] { return !marks.empty(); }, 5));
  // Copied as a number because `marks` refers into the laser of this visit. The second visit must
  // give exactly this angle, so the choice of glass has to come from the room and not be made
  // anew.
  const float out = marks[0].angleOut;
  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(Enter());
  auto& again = *WorldPlan::Piece("laser").Get<LaserActivator>();
  ASSERT_TRUE(Until([&] { return !again.Beam().Paths().marks.empty(); }, 5));
  EXPECT_EQ(again.Beam().Paths().marks[0].angleOut, out);
}

TEST_F(MuseumTest, FromAcrossTheRoomTheLabelsOfTheLaserDontLieOnEachOther) {
  ASSERT_TRUE(Enter());
  const auto all = Scenes::Active().top().AllBelow<RefractiveSurface>();
  // Gives one screen rectangle for each label that can be read at present, drawn around its
  // corners. Surfaces with nothing to read are left out.
  const auto shown = [&] {
    std::vector<Rect> areas;
    for (const RefractiveSurface* one : all) {
      const auto words = one->ToRead();
      if (!words) continue;
      Bounds area;
      for (const Vector3& corner : words->corners) area.Add(corner);
      areas.push_back(QueltSight::OnScreen(*QueltViewer::Camera(), area));
    }
    return areas;
  };
  PlayerMovement::Stand({-5, 0.05f, -2}, 270);
  mila.Run(1);
  EXPECT_GE(shown().size(), 1u);
  // Ten metres further along x than the first place, with the same direction of view. At least one
  // label must remain, or the check for overlaps would pass with nothing to compare.
  PlayerMovement::Stand({5, 0.05f, -2}, 270);
  mila.Run(1);
  const std::vector<Rect> areas = shown();
  EXPECT_GE(areas.size(), 1u);
  for (size_t i = 0; i < areas.size(); ++i) {
    // Compares each pair once: for three labels these are 1 with 0, 2 with 0 and 2 with 1.
    for (size_t other = 0; other < i; ++other) EXPECT_FALSE(Overlap(areas[i], areas[other])) << i << " " << other;
  }
}

TEST_F(MuseumTest, OnlyOnesOwnStepsStartAPoem) {
  ASSERT_TRUE(Enter());
  auto& speaker = *Museum::Instance->node().Below<SDK_Poesie_SpeakerManager>();
  const std::vector<FurnishedSpace::Place> arches = WorldPlan::Places("poems");
  // Has the tag and the shape of a person but isn't Mila's own avatar. Standing in the first arch,
  // it must start nothing.
  Node& neighbour = mila.stage.Add("Neighbour");
  neighbour.tag = "Player";
  neighbour.SetPosition(arches[0].position);
  neighbour.Add<Collider>([](Collider& made) { made.SetCapsule(Up, 0.3f, 1.8f); });
  mila.Run(0.5);
  EXPECT_FALSE(speaker.Source().playing());
  // Half a second in each arch, so the second is reached while the first poem still plays. Arch 1
  // starts "poems/en/2" because the poems count from 1 and the arches from 0.
  for (const size_t arch : {1u, 2u}) {
    PlayerMovement::Instance()->changeMyPosition(arches[arch].position + Up * 0.05f);
    mila.Run(0.5);
  }
  EXPECT_TRUE(speaker.Source().playing());
  EXPECT_EQ(speaker.Source().clip->name, "poems/en/2");
  EXPECT_EQ(speaker.sources.size(), 1u) << "it waits until the first has ended";
}

// Three times in all, of whatever poems. A pause is no new beginning.
TEST_F(MuseumTest, AnExerciseMayLimitHowOftenOneListens) {
  ASSERT_TRUE(Enter());
  auto& players = *Museum::Instance->node().Below<SDK_Poesie_AudioPlayerManager>();
  // Whoever opened the museum leads there.
  const KeptTool exercise = RoomTools::Find(RoomTools::Of(RoomTool::Group::Leading), "listening");
  ASSERT_TRUE(exercise && exercise->IsShown());
  RoomTools::Press(exercise);
  ASSERT_TRUE(mila.Until([&] { return players.isLimitedPlayCount; }));
  const auto loaded = [&] { return players.Heard(1) < 1 || players.State(1) == AudioState::Stopped; };
  for (const int poem : {1, 2, 1}) {
    players.Play(poem);
    EXPECT_TRUE(mila.Until(loaded, 10));
    EXPECT_FALSE(players.MayPlay(poem + 1)) << "one at a time";
    // Play on a poem that is playing pauses it, and the next Play resumes it. Of the nine calls in
    // this loop three begin a poem, which is why nothing remains at the end.
    players.Play(poem);
    EXPECT_EQ(players.State(poem), AudioState::Pausing);
    players.Play(poem);
    EXPECT_EQ(players.State(poem), AudioState::Playing);
    EXPECT_FALSE(players.MayStop(poem) || players.MayQuit());
    players.Stop();
  }
  EXPECT_EQ(players.Remaining(), 0);
  // Neither a poem already heard nor a new one may begin, since the limit counts across poems.
  // Quitting, refused during the loop, is allowed now.
  EXPECT_FALSE(players.MayPlay(1) || players.MayPlay(3));
  EXPECT_TRUE(players.MayQuit());
}

// First Mila returns to a game that went on without her, then she takes over from a device that
// drops out in the middle of a throw. Lane() is called each time because she enters twice.
TEST_F(MuseumTest, WhoeverComesLateOrDecidesNextHasTheSameLane) {
  ASSERT_TRUE(Enter());
  ASSERT_TRUE(learners.Come(1));
  Guest& guest = *learners.guests.all[0];
  auto lena = std::make_unique<Bowler>(guest, Lane());
  lena->fallen = 3;
  lena->place = Lane().Ball().startPos + Vector3{-11, 0, 0};
  ASSERT_TRUE(Until([&] { return Lane().Game().Down() == 3; }));
  lena->place = Lane().Ball().startPos;
  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(Enter());
  // The guest stayed and became master, so the score Mila sees was handed to her and not counted
  // by her device.
  EXPECT_FALSE(Multiplayer::Client().IsMaster());
  EXPECT_EQ(Lane().Game().Down(), 3);
  EXPECT_TRUE(Until([] { return Lane().Fallen() == 3; }, 10));

  // The device that decides, and moves all this, dies while the ball is on its way.
  lena->velocity = {-6, 0, 0};
  lena->place += Vector3{-6, 0, 0};
  ASSERT_TRUE(Until([&] { return Distance(Lane().Ball().node().position(), Lane().Ball().startPos) > 3; }, 5));
  guest.patience = 1000;
  guest.client->Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return Multiplayer::Client().IsMaster(); }, 40));
  // One return belongs to the guest's first throw and one to the throw that was cut off. Both
  // throws make up a single frame, hence the one entry in `marks`.
  EXPECT_TRUE(Until([] { return Lane().Game().returns == 2; }, 60));
  EXPECT_TRUE(Until([] { return Distance(Lane().Ball().node().position(), Lane().Ball().startPos) < 0.05f; }, 10));
  EXPECT_EQ(Lane().Game().marks.size(), 1u);
  EXPECT_TRUE(Until([] { return Lane().Fallen() == 0; }, 10));
}

}  // namespace
