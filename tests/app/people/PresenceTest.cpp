/*
 * Puts a local player and scripted guests into one room and checks what each side sees and hears
 * of the other's body. A guest's body comes from a spawn message that carries a view id, and that
 * same id finds the copy on our side. What crosses between clients takes time, so expected events
 * are awaited with Until, and CatchUp stands before checks that something has not happened. The
 * order of entering, coming and appearing matters: it decides whether a message arrives live or
 * out of what the room has kept. The avatar tests point the player at a small web server of their
 * own, to choose which files fail, come late or never come.
 */
#include "app/backend/session/UserData.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/LineRendererManager.h"
#include "app/making/editing/TransformGizmo.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltMaterialize.h"
#include "app/people/players/QueltPlayerReveal.h"
#include "app/room/MainSceneUI.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Event.h"
#include "base/Log.h"
#include "content/people/PersonModel.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Mover.h"
#include "engine/render/Renderer.h"
#include "rooms/people/WalkPose.h"
#include "tests/support/app/RoomsTest.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/app/Visitor.h"

namespace {

struct PresenceTest : RoomsTest {
  // Gives the local player a body, which Enter alone doesn't do: the SpawnManager makes it, and
  // the floor is laid before so that it has something to stand on. The wait ends only when the
  // avatar is loaded, so callers may use the model at once. A failed ASSERT leaves this helper,
  // not the test that called it.
  void EnterAsPerson() {
    Enter();
    // The box is 1 high around -0.5, so its upper side lies at y = 0, the height at which guests
    // are put and at which our own body is expected.
    stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {50, 1, 50}); });
    stage.Add("Spawner of people").Add<SpawnManager>();
    ASSERT_TRUE(Until([] { return PlayerNetworkSetup::Instance.Get() && PlayerNetworkSetup::Instance->avatarLoaded; }));
  }

  // The guest gets a body, also for those who come later. Unseen, until it says that it is ready.
  static int32_t Appear(Guest& guest, Vector3 at = {}, bool unseen = false) {
    // The guest's own client hands out the id, and it travels in the message. So one number names
    // the body on both sides, for NetView::Find as well as for the "vShown" property.
    int32_t id = guest.client->AllocateViewId();
    // Keep::Yes lets somebody who enters after this call still get the body; tests that call
    // Appear before Enter depend on it. The unseen flag is the second entry of customdata, so the
    // order in that list matters.
    guest.client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                        RoomTable{{"prefabname", "PC/Player"},
                                  {"position", at},
                                  {"rotation", Quaternion{}},
                                  {"photonviewid", id},
                                  {"userPrefabExtension", false},
                                  {"customdata", RoomList{"", unseen, uint8_t{0}}}},
                        RoomClient::To::Others, RoomClient::Keep::Yes);
    return id;
  }
};

// One long story: each part needs the state that the part before it left behind, from the first
// pose to the newcomer at the end.
TEST_F(PresenceTest, EachSeesTheOtherWalk) {
  EnterAsPerson();
  Guest& lena = Meet("lena");
  ASSERT_TRUE(Until([&] { return !lena.heard.empty(); }));
  // What she hears first is the spawn message of our own body, a table like the one that Appear
  // sends. Its id is the one under which her client knows our view.
  auto own = *lena.heard[0].content.As<RoomTable>()->Get<int32_t>("photonviewid");

  // She hears where we stand although we rest, and then how we walk.
  ASSERT_TRUE(Until([&] { return lena.client->FindView(own); }));
  RoomView* told = lena.client->FindView(own);
  WalkTrail trail;
  // Poses arrive by two ways, in the stream and as the answer to a call. Told wraps the answer in
  // a StreamReader and hands it to Hear, so both are decoded alike and end in one trail. The trail
  // belongs to the test; this only points at it.
  struct Ear : Object {
    WalkTrail* trail;
    void Hear(StreamReader& values, const SentBy& by) {
      trail->Add(by.seconds(), WalkPose::Read(values), by.seconds());
    }
    void Told(const RoomList& values, const SentBy& by) {
      StreamReader reader(values);
      Hear(reader, by);
    }
  };
  auto ear = Make<Ear>();
  ear->trail = &trail;
  told->Reading.Listen(ear.Get(), &Ear::Hear);
  told->calls.Add("RPC_Pose", ear.Get(), &Ear::Told);
  // Goes to our actor as her room knows it. Both listeners are in place before she asks, or the
  // answer could pass unheard.
  told->CallOne(*lena.client->room()->Find(Multiplayer::Client().me().actor), "RPC_AskPose");
  ASSERT_TRUE(Until([&] { return !trail.empty(); }));
  // Asked for a moment one second ahead of her clock, a resting body must still be at floor
  // height.
  EXPECT_NEAR(trail.At(lena.client->Seconds() + 1).position.y, 0, 0.1f);
  stage.Hold(Key::W);
  // Place and speed have to hold in the same turn: more than half a metre ahead and faster than 1.
  // A body that was merely put there would not pass.
  ASSERT_TRUE(Until([&] {
    return trail.At(lena.client->Seconds()).position.z > 0.5f && trail.At(lena.client->Seconds()).speed > 1;
  }));

  // We see her come, walk and leave.
  int32_t id = Appear(lena, {2, 0, 2}, true);
  // The id is unknown here until her message has arrived, so the view is looked up before anything
  // is read from it. The avatar has to load although she is still unseen.
  ASSERT_TRUE(
      Until([&] { return NetView::Find(id) && NetView::Find(id)->node().Get<PlayerNetworkSetup>()->avatarLoaded; }));
  PlayerNetworkSetup& copy = *NetView::Find(id)->node().Get<PlayerNetworkSetup>();
  EXPECT_EQ(copy.PlayerName_Text->text(), "lena");
  EXPECT_FALSE(copy.cam->node().shown());

  // Nobody sees her before she is ready, and then one can walk through her.
  auto seen = [&] {
    // Without a model there are no renderers, and none_of is true for an empty list. The test for
    // empty keeps a bare body from counting as seen. Her name has to show as well, not only her
    // body.
    std::vector<Renderer*> all = copy.node().AllBelow<Renderer>();
    return !all.empty() && std::ranges::none_of(all, &Renderer::hiddenByOthers) &&
           copy.avatarUI->Get<Canvas>()->enabled();
  };
  CatchUp();
  EXPECT_FALSE(seen());
  // The property holds the id of the body that is ready. Only the number of this very body may
  // show her: id + 1 changes nothing, id does.
  lena.client->SetProperties(lena.client->me(), {{"vShown", id + 1}});  // an object that she had before
  CatchUp();
  EXPECT_FALSE(seen());
  lena.client->SetProperties(lena.client->me(), {{"vShown", id}});
  EXPECT_TRUE(Until(seen));
  auto* body = PlayerNetworkSetup::Instance->node().Get<Mover>();
  EXPECT_TRUE(copy.node().Get<Mover>()->ActiveAndEnabled());
  // Her Mover stays active, as the line before demands; only the pair of hers and ours stops
  // meeting. Switching hers off would be the wrong way to let one walk through her.
  EXPECT_TRUE(Until([&] { return !body->Meets(*copy.node().Get<Mover>()); }));
  // A view made by hand under the same id stands in for her real body: what walker writes reaches
  // our copy as her stream. walker starts at {2, 0, 2}, where she appeared, so the first pose asks
  // for no leap.
  auto view = Make<RoomView>(*lena.client);
  view->SetId(id);
  struct Walker : Object {
    WalkPose pose{.position = {2, 0, 2}, .speed = 1.5f};
    void Write(RoomList& values) { pose.Write(values); }
  };
  auto walker = Make<Walker>();
  view->Writing.Listen(walker.Get(), &Walker::Write);
  float last = 0, jump = 0;
  ASSERT_TRUE(Until([&] {
    // Steps of 0.002 need at least 300 turns from 2 to 2.6. jump keeps the longest way that the
    // copy went forward between two turns. While last is still 0 nothing is measured, or the first
    // turn would count as a step of 2 and break the limit of 0.3.
    walker->pose.position.x += 0.002f;
    lena.client->WriteStreams();
    float x = copy.node().position().x;
    if (last > 0) jump = std::max(jump, x - last);
    last = x;
    return x > 2.6f;
  }));
  EXPECT_LT(jump, 0.3f);  // no leap, even on a machine that stutters
  // Our own body and hers. After she leaves, the same count has to fall to 1.
  EXPECT_EQ(PlayerNetworkSetup::Live->size(), 2u);

  // While her line is down she isn't seen.
  lena.patience = 0.3;
  lena.client->line()->Break();
  EXPECT_TRUE(Until([&] { return !seen(); }));
  // The test doesn't set "vShown" again: what she said before her line broke has to be enough once
  // she is back.
  EXPECT_TRUE(Until(seen));
  ASSERT_TRUE(Until([&] { return lena.In(); }));  // others see her a moment before she knows that she is back

  // She is gone for us, and nobody who comes later meets her.
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return PlayerNetworkSetup::Live->size() == 1; }));
  Guest& omar = Meet("omar");
  ASSERT_TRUE(Until([&] { return !omar.heard.empty(); }));
  CatchUp();
  // The one message is the spawn of our own body. Hers was kept for latecomers, so it has to be
  // taken back when she leaves, or omar would hear two.
  EXPECT_EQ(omar.heard.size(), 1u);
}

// In the first round she leaves while we can't hear it, so we have to notice on our return that
// she is missing. In the second she leaves after our return, and her body must go although our
// line was down in between.
TEST_F(PresenceTest, WhoLeavesWhileOurLineIsDownIsGoneAllTheSame) {
  EnterAsPerson();
  auto come = [&](const std::string& name) -> Guest& {
    Guest& guest = Come(name);
    int32_t id = Appear(guest, {2, 0, 2});
    // EXPECT and not ASSERT: a fatal assertion returns without a value, which a lambda that gives
    // back a Guest& can't do.
    EXPECT_TRUE(Until([&] { return NetView::Find(id); }));
    return guest;
  };
  for (bool meanwhile : {true, false}) {
    SCOPED_TRACE(meanwhile ? "while it is down" : "once it is back");  // we still know whose body it is
    Guest& lena = come(meanwhile ? "lena" : "omar");
    Multiplayer::Client().line()->Break();
    // We first have to notice that the line is down. Otherwise the wait for InRoom below could be
    // over at once, before anything had happened.
    ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
    if (meanwhile) lena.client->Leave();
    ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
    lena.client->Leave();
    EXPECT_TRUE(Until([] { return PlayerNetworkSetup::Live->size() == 1; }));
    // The count is read again after a while, so that a body which comes back from a kept message
    // is noticed too.
    CatchUp();
    EXPECT_EQ(PlayerNetworkSetup::Live->size(), 1u);
    Guest& later = Meet(meanwhile ? "anna" : "tom");
    ASSERT_TRUE(Until([&] { return !later.heard.empty(); }));
    CatchUp();
    EXPECT_EQ(later.heard.size(), 1u);
    // The newcomer goes as well, so the next round begins with us alone.
    later.client->Leave();
  }
}

// The spawner starts while we are in no room. Our body has to come once we are back, and lena must
// hear of it: a body made only on our side would not be enough.
TEST_F(PresenceTest, ABodyWaitsForALineThatIsDown) {
  Enter();
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  stage.Add("Spawner of people").Add<SpawnManager>();
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(Until([] { return PlayerNetworkSetup::Instance.Get() != nullptr; }));
  Guest& lena = Meet("lena");
  EXPECT_TRUE(Until([&] { return !lena.heard.empty(); }));
}

TEST_F(PresenceTest, WhoIsReadyWhileTheirLineIsDownIsSeenOnceTheyAreBack) {
  Enter();
  Guest& lena = Come("lena");
  stage.Add("Spawner of people").Add<SpawnManager>();
  RoomClient& mine = Multiplayer::Client();
  ASSERT_TRUE(Until([&] {
    // Each turn that finds us with a room and a body breaks the line again, until our own
    // properties say that we are ready. So readiness comes amid broken lines, and what we set then
    // must still reach lena afterwards.
    if (mine.room() && PlayerNetworkSetup::Instance.Get()) mine.line()->Break();
    return mine.me().properties.Find(QueltPlayerReveal::Key);
  }));
  EXPECT_TRUE(
      Until([&] { return lena.client->room()->Find(mine.me().actor)->properties.Find(QueltPlayerReveal::Key); }));
}

// Lena already stands at the origin, and visibly, before our body is made. Our place is read only
// after we have said that we are ready, and it has to be more than 1 away from hers.
TEST_F(PresenceTest, NobodyIsShownInsideSomebodyElse) {
  Enter();
  Guest& lena = Come("lena");
  int32_t id = Appear(lena);
  ASSERT_TRUE(Until([&] { return NetView::Find(id); }));
  stage.Add("Floor").Add<Collider>([](Collider& floor) { floor.SetBox({0, -0.5f, 0}, {50, 1, 50}); });
  stage.Add("Spawner of people").Add<SpawnManager>();
  ASSERT_TRUE(Until([&] { return Multiplayer::Client().me().properties.Find(QueltPlayerReveal::Key); }));
  EXPECT_GT(Distance(PlayerNetworkSetup::Instance->node().position(), NetView::Find(id)->node().position()), 1);
}

// Lena is in the room before us. No SpawnManager is added here, so we have no body whose message
// could be kept: omar must hear nothing at all, not one message as in the tests above.
TEST_F(PresenceTest, WhoDecidedAndLeavesIsForgottenByTheRoom) {
  Guest& lena = Come("lena");
  int32_t id = Appear(lena, {}, true);
  Enter();
  ASSERT_TRUE(Until([&] { return NetView::Find(id); }));
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return !NetView::Find(id); }));
  Guest& omar = Come("omar");
  CatchUp();
  EXPECT_TRUE(omar.heard.empty());
}

// They left when only guests were there, who clear nothing away.
TEST_F(PresenceTest, WhoComesAndGoesIsToldUnlessAFilmHasTheScreen) {
  Enter();
  const auto told = [&](const char* name) {
    const auto says = [&](const Label* line) { return line->text().find(name) != std::string::npos; };
    return stage.Has("QueltToasts") && std::ranges::any_of(stage.Find("QueltToasts").AllBelow<Label>(false), says);
  };
  // lena comes and goes while a Quiet is alive, and nothing may be said of her; omar does the same
  // without one and has to be named. film ends with its round, so the first can't silence the
  // second.
  for (const auto& [name, watches] : {std::pair{"lena", true}, {"omar", false}}) {
    std::optional<Quiet> film;
    if (watches) film.emplace(30000);
    Guest& guest = Come(name);
    const int32_t id = Appear(guest);
    ASSERT_TRUE(Until([&] { return NetView::Find(id); }));
    guest.client->Leave();
    ASSERT_TRUE(Until([&] { return !NetView::Find(id); }));
    stage.Run(0.8);  // first comes what somebody may say about it
    EXPECT_EQ(told(name), !watches);
  }
}

// Lena leaves a kept spawn and a kept call for it behind while only guests are there, and omar's
// staying keeps the room alive. We enter afterwards and must neither build her body nor log
// anything above Info. The listener is added before Enter, because what was kept comes in on
// entering.
TEST_F(PresenceTest, WhatIsKeptOfSomebodyGoneIsNoTrouble) {
  Guest &lena = Meet("lena"), &omar = Meet("omar");
  ASSERT_TRUE(Until([&] { return lena.In() && omar.In(); }));
  int32_t id = Appear(lena, {}, true);
  auto view = Make<RoomView>(*lena.client);
  view->SetId(id);
  view->Call(CallTo::OthersKept, "InitTickForOthers", true);
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return omar.client->room()->players.size() == 1; }));
  std::string said;
  auto ear = Make<Object>();
  Log::heard().Listen(ear.Get(), [&](Log::Level level, std::string_view line) {
    if (level != Log::Level::Info) said.append(line);
  });
  Enter();
  CatchUp();
  EXPECT_EQ(said, "");
  EXPECT_FALSE(NetView::Find(id));
}

TEST_F(PresenceTest, ALineShowsWhatSomebodyEdits) {
  EnterAsPerson();
  BundleSpawner::Instance->SpawnObject("Things/Ball", {1, 2, 3}, {}).Forget();
  ASSERT_TRUE(Until([&] { return stage.Has("Ball"); }));
  NetView& ball = *stage.Find("Ball").Get<NetView>();
  auto& mine = *PlayerNetworkSetup::Instance->node().Get<LineRendererManager>();
  auto& gizmo = stage.Add("Gizmo").Add<TransformGizmo>();
  gizmo.mainTargetRoot = Ref<Node>(ball.node());
  mine.myView->Keep(LineRendererManager::DrawLine, ball.id(), true);
  ASSERT_TRUE(Until([&] { return mine.lr->enabled(); }));
  // Moved only after the line is on, so its end has to follow the ball and not stay at {1, 2, 3}.
  // Its beginning is our own body.
  ball.node().SetPosition({2, 2, 2});
  CatchUp();
  EXPECT_EQ(mine.lr->points(), (std::vector<Vector3>{mine.node().position(), {2, 2, 2}}));

  // No second call takes the line away: that the gizmo lets go of the ball has to be enough.
  gizmo.mainTargetRoot = nullptr;
  EXPECT_TRUE(Until([&] { return !mine.lr->enabled(); }));
}

TEST_F(PresenceTest, TheAccountsAvatarIsWorn) {
  std::vector<std::string> worn;
  struct Ear : Object {
    std::vector<std::string>* worn;
    void Hear(const std::string& link) { worn->push_back(link); }
  };
  auto ear = Make<Ear>();
  ear->worn = &worn;
  QueltAvatarAccount::Changed->Listen(ear.Get(), &Ear::Hear);
  // The account gives only a path; the service's address is put before it. No frame runs before
  // the next checks, so listeners and the "av" property must have the whole link by the time this
  // returns.
  QueltAvatarAccount::SignedIn({.Result = true, .avatar = "/outputs/mine.glb"});
  std::string link = backend.service.address() + "/outputs/mine.glb";
  EXPECT_EQ(worn, std::vector{link});
  EXPECT_EQ(*Multiplayer::Client().me().properties.Get<std::string>("av"), link);
  // The backend knows of none: that counts, and holds for a while.
  ASSERT_TRUE(Until([&] { return worn.size() == 2; }));
  EXPECT_EQ(worn[1], QueltAvatarDefaults::AvatarUrl);
  // The answer has only just come, so an age of up to 60 seconds is fulfilled without asking, and
  // the task is done at once. With 0 no answer is young enough: a request starts and is still
  // under way.
  EXPECT_TRUE(QueltAvatarAccount::RefreshIfOlderThan(60).Done());
  EXPECT_FALSE(QueltAvatarAccount::RefreshIfOlderThan(0).Done());
}

TEST(QueltAvatarDefaults, LoadsOnlyWhatCanBeAnAvatar) {
  Stage stage;
  *QueltAvatarDefaults::RefusedHost = "closed.example";
  const std::string own(QueltAvatarDefaults::AvatarUrl);
  // Whatever can't be fetched as a web link becomes the default: blank text, a bare file name,
  // another scheme, a scheme without a host. The refused host also covers names below it, in upper
  // or lower case. The last pair shows that spaces around a good link are cut off.
  for (auto [stored, loaded] : {std::pair<std::string, std::string>{"", own},
                                {"  ", own},
                                {"mine.glb", own},
                                {"ftp://example.org/a.glb", own},
                                {"https://models.Closed.example/a.glb", own},
                                {"https://", own},
                                {own + "/7", own + "/7"},
                                {" https://example.org/a.glb ", "https://example.org/a.glb"}}) {
    EXPECT_EQ(QueltAvatarDefaults::OrDefault(stored), loaded) << '"' << stored << '"';
  }
}

TEST_F(PresenceTest, TheNewestLookThatCanBeHadIsWorn) {
  // Answers every request with 404, so a link to it stands for a look that doesn't exist.
  SmallWeb web([](const HttpRequest&) { return HttpResponse{.status = 404}; });
  QueltAvatarAccount::NirkFiles = web.Link("");
  const std::string own(QueltAvatarDefaults::AvatarUrl), missing = web.Link("/missing.glb");
  Node& player = stage.Add("Player");
  BuildPlayer(player);
  PlayerNetworkSetup& setup = *player.Get<PlayerNetworkSetup>();
  auto worn = [&] { return setup.model() ? setup.model()->Get<QueltAvatarHandle>()->url : ""; };
  setup.LoadAvatar(missing);
  ASSERT_TRUE(Until([&] { return worn() == own; }));
  EXPECT_EQ(setup.AvatarUrl(), missing);  // what they wanted
  setup.LoadAvatar(own + "/3");
  // Asked for while the look before it may still be loading: the later wish wins, whichever is
  // ready first.
  setup.LoadAvatar(own + "/4");
  ASSERT_TRUE(Until([&] { return worn() == own + "/4"; }));
  // With a look already on, a failed wish is given up: AvatarUrl returns to what is worn. At the
  // start nothing was worn, so the default was put on and the wish remained.
  setup.LoadAvatar(missing);
  ASSERT_TRUE(Until([&] { return setup.AvatarUrl() == own + "/4"; }));
  EXPECT_EQ(worn(), own + "/4");
  stage.Frame();
  EXPECT_EQ(player.AllBelow<QueltAvatarHandle>().size(), 1u);
}

// Unlike the 404 above, a 503 may pass. The default is worn in the meantime, and after down is
// cleared nobody calls LoadAvatar again: the player has to try once more by itself.
TEST_F(PresenceTest, ALookThatCameTooLateIsWornAfterAll) {
  const std::vector<uint8_t> file = PersonModel(PersonLook::Number(3)).Glb();
  std::atomic<bool> down = true;
  SmallWeb web([&](const HttpRequest&) {
    return down ? HttpResponse{.status = 503} : HttpResponse{.body = std::string(file.begin(), file.end())};
  });
  QueltAvatarAccount::NirkFiles = web.Link("");
  Node& player = stage.Add("Player");
  BuildPlayer(player);
  PlayerNetworkSetup& setup = *player.Get<PlayerNetworkSetup>();
  const auto wears = [&](std::string_view link) {
    return setup.model() && setup.model()->Get<QueltAvatarHandle>()->url == link;
  };
  setup.LoadAvatar(web.Link("/her.glb"));
  ASSERT_TRUE(Until([&] { return wears(QueltAvatarDefaults::AvatarUrl); }));
  down = false;
  stage.Run(10);
  EXPECT_TRUE(Until([&] { return wears(web.Link("/her.glb")); }));
}

TEST_F(PresenceTest, WhoIsPutElsewhereIsUnseenUntilTheyAreThere) {
  EnterAsPerson();
  Guest& lena = Come("lena");
  int32_t id = Appear(lena);
  ASSERT_TRUE(
      Until([&] { return NetView::Find(id) && NetView::Find(id)->node().Get<PlayerNetworkSetup>()->avatarLoaded; }));
  Node& copy = NetView::Find(id)->node();
  Renderer& body = *copy.Get<PlayerNetworkSetup>()->model()->AllBelow<Renderer>().at(0);
  const Material* skin = body.material();
  const int32_t mine = PlayerNetworkSetup::Instance->node().Get<NetView>()->id();
  const Vector3 there{5, 0, 5};
  // None of these may hide her or change her skin: the first lacks the place to go to, the second
  // has text where a position belongs, and the third names our body, which she may not move.
  for (RoomList wrong :
       {RoomList{id, Vector3{}}, RoomList{id, "here", there}, RoomList{mine, Vector3{}, there}}) {  // not hers to say
    lena.client->Raise(QueltMaterialize::TeleportEvent, std::move(wrong));
  }
  CatchUp();
  EXPECT_FALSE(body.hiddenByOthers());
  EXPECT_EQ(body.material(), skin);

  lena.client->Raise(QueltMaterialize::TeleportEvent, RoomList{id, Vector3{}, there});
  ASSERT_TRUE(Until([&] { return body.hiddenByOthers(); }));
  // Her client sends no poses here, so the test moves the copy itself. Reaching the place is what
  // ends the hiding.
  copy.SetPosition(there);
  ASSERT_TRUE(Until([&] { return !body.hiddenByOthers(); }, 1));
  stage.Frame();
  EXPECT_NE(body.material(), skin);  // takes shape
  EXPECT_TRUE(Until([&] { return body.material() == skin; }));
}

TEST(Presence, WhoArrivesAtAWallSeesTheirBodyOnceTheyLeaveIt) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  PlayerNetworkSetup& own = *PlayerNetworkSetup::Instance;
  for (const auto& orbit : CameraManager::Instance->orbits)
    orbit->SetEnabled(false);  // the view stands where it is put
  // The distance has to be told anew in every frame, as a camera would do it.
  const auto look = [&](float from, int frames) {
    for (int i = 0; i < frames; ++i) {
      OwnBodyFade::At(own.node(), *Camera::Main(), from);
      mila.stage.Frame();
    }
  };
  look(0.5f, 60);
  ASSERT_TRUE(OwnBodyFade::Fades(own.node()));
  // The appearing starts while the body is already faded, so two effects work on the same look.
  // After the view has gone back to 2, neither may leave the body thin.
  QueltMaterialize::Appear(&own);
  look(0.5f, 300);
  look(2, 60);
  EXPECT_FALSE(OwnBodyFade::Thin(own.node()));
}

TEST(Presence, BehindAWindowNobodySeesTheirOwnLegs) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  const Node& me = PlayerNetworkSetup::Instance->node();
  mila.Run(1);
  ASSERT_FALSE(OwnBodyFade::Fades(me));
  // Both kinds of window fade one's own body. Only the one that doesn't keep the room in sight
  // hides the upper menu as well.
  for (const bool isVeiled : {true, false}) {
    Own<Quelt::Creator::CreatorModal> window = Quelt::Creator::CreatorUI::MakeModal("Window", "common.close", 400);
    if (!isVeiled) window->KeepRoomInSight();
    window->Show(true);
    mila.Run(0.6);
    EXPECT_TRUE(OwnBodyFade::Fades(me));
    EXPECT_EQ(Quiet::Hides(Canvas::Of(MainSceneUI::Instance->upperMenu->node())->Root()), isVeiled);
    window = nullptr;
    mila.Run(0.6);
    EXPECT_FALSE(OwnBodyFade::Thin(me));
  }
}

TEST_F(PresenceTest, AnAvatarThatNeverComesKeepsNobodyOut) {
  std::mutex gate;
  SmallWeb web([&](const HttpRequest&) {
    std::lock_guard wait(gate);
    return HttpResponse{};
  });
  QueltAvatarAccount::NirkFiles = web.Link("");
  // Holding the gate keeps the server from answering, so the file neither comes nor fails. As the
  // last of the three this lock is destroyed first, which lets a waiting answer go before the
  // server is taken down.
  std::lock_guard silent(gate);
  Node& player = stage.Add("Player");
  BuildPlayer(player);
  PlayerNetworkSetup& setup = *player.Get<PlayerNetworkSetup>();
  setup.mine = true;
  setup.LoadAvatar(web.Link("/mine.glb"));
  setup.HoldEntryUntilDressed();
  stage.Run(10);
  EXPECT_FALSE(RoomOpening::Ready());
  // After 10 seconds the entry is still held; by about 16 the player must have given up waiting
  // and let the room open.
  stage.Run(6);
  EXPECT_TRUE(Until([&] { return setup.avatarLoaded; }));
  EXPECT_TRUE(RoomOpening::Ready());
}

TEST_F(PresenceTest, ANewLookIsOnSoonAfterItWasChosen) {
  std::string link, why;
  QueltAvatarAccount::OpenStudioSession(Action<const std::string&>([&](const std::string& url) { link = url; }),
                                        Action<const std::string&>([&](const std::string& reason) { why = reason; }))
      .Forget();
  ASSERT_TRUE(Until([&] { return !link.empty() || !why.empty(); }));
  EXPECT_TRUE(link.starts_with("http://127.0.0.1:")) << link << why;  // a browser would warn of the service's own
  // True only if the watch reports a change; its reporting none and its never answering both give
  // false. A link that isn't the account's present one counts as changed, while the present one
  // runs out after 0.2 seconds.
  auto changes = [&](const std::string& from, double seconds) {
    std::optional<bool> changed;
    QueltAvatarAccount::WatchForChange(from, seconds, Action<bool>([&](bool now) { changed = now; })).Forget();
    return Until([&] { return changed.has_value(); }) && *changed;
  };
  EXPECT_TRUE(changes("https://example.org/before.glb", 60));
  EXPECT_FALSE(changes(UserData::Instance->avatarLink, 0.2));
}

}  // namespace
