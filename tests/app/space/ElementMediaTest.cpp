// Films and sounds of elements: who hears them, and from which moment on.
#include <limits>

#include "app/backend/client/ApiConnection.h"
#include "app/blocks/world/PutBack.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/media/FilmWindow.h"
#include "app/space/media/ListenPrompt.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/VideoSynchronizer.h"
#include "base/data/Files.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/controls/Control.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Visitor.h"

namespace {

// Plays sounds and films of elements and checks where they stand, who is told, and what someone
// who comes later sees. The first tests drive the traits of one element directly, with times from
// the clock of the network client. Those in a room go the whole way: a button or a call changes
// the film, the element tells the room, and a Listener with the same view id notes what reaches
// another guest. The last test visits a furnished space, where the film comes over the network.
// Most steps take effect later, so the tests wait for a state before they go on.
double Now() { return Multiplayer::Client().Seconds(); }

// A sound on its own, and a film of three seconds.
struct PlaybackTest : testing::Test {
  Stage stage{StartQuelt};
  Node& element = stage.Add("Element");
  SoundSource& sound = element.Add<SoundSource>();
  QueltElementTraits& media = element.Add<QueltElementTraits>();

  // Makes a silent clip of the given length. At a rate of 1000 a sample is a millisecond, so 25
  // seconds are 25000 samples.
  void Load(double seconds, bool loop) {
    SoundData data;
    data.rate = 1000;
    data.samples.resize(static_cast<size_t>(seconds * data.rate));
    sound.clip = Make<SoundClip>("hum", std::move(data));
    sound.loop = loop;
  }
};

TEST_F(PlaybackTest, CatchesUpWithWhatBeganEarlier) {
  struct Case {
    const char* what;
    double length;
    bool loop;
    double pausedAt, since;  // seconds
    bool plays;
    double place;
  };
  // The place is where it was paused plus the time since. 20 + 10 gives 30; in a sound of 25
  // seconds that is past the end, so it stays at 20 and silent, or goes round to 5 if it loops.
  // Half a second is not made up for, and neither are 30000 seconds: both begin at 20.
  for (const Case& one : std::initializer_list<Case>{{"from its beginning", 60, false, -1, 10, true, 10},
                                                     {"from where it was paused", 60, false, 20, 10, true, 30},
                                                     {"over meanwhile", 25, false, 20, 10, false, 20},
                                                     {"round again", 25, true, 20, 10, true, 5},
                                                     {"heard at once", 60, false, 20, 0.5, true, 20},
                                                     {"yesterday", 60, false, 20, 30000, true, 20}}) {
    // Stops what the case before left running, so that its place does not carry over.
    media.Run(false);
    sound.Stop();
    Load(one.length, one.loop);
    // The pause lies five seconds before the start. Those five must not count, as nothing played
    // in them; a pausedAt of -1 means there was no pause.
    if (one.pausedAt >= 0) media.Anchor(one.pausedAt, Now() - one.since - 5);
    media.Run(true);
    media.CatchUp(Now() - one.since);
    EXPECT_EQ(media.Running(), one.plays) << one.what;
    EXPECT_NEAR(media.Position(), one.place, 0.1) << one.what;
  }
}

TEST_F(PlaybackTest, ATimeThatMakesNoSenseChangesNothing) {
  Load(10, false);
  media.Anchor(4, Now());
  // Neither value can be brought into the range of the clip, so the 4 from before has to stay.
  for (float wrong : {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()})
    media.Anchor(wrong, Now());
  EXPECT_NEAR(media.Position(), 4, 0.01);
  media.Anchor(1e30, Now());
  // Too large a time ends 0.05 before the end of the ten seconds, not on the end itself; a
  // negative one becomes 0.
  EXPECT_NEAR(media.Position(), 9.95, 0.01);
  media.Anchor(-7, Now());
  EXPECT_EQ(media.Position(), 0);
}

// ---- in a room, with a film of three seconds

struct SharedFilmTest : ElementsTest {
  Ref<FilmPlayer> film;
  SharedFilmTest() { FilmPlayer::patient = true; }

  void Furnish(const char* audience) {
    // The film is put into the cache under the same address that the record names, so no server is
    // needed.
    ASSERT_TRUE(CacheSystem::Instance->Keep("films/rising.mp4", *Files::Read(Fixture("engine/film/rising.mp4"))));
    TP level = Level();
    // Keeps just the first record, element "13", which the lines below turn into a film.
    level.Documents.resize(1);
    TPDocument& row = level.Documents[0];
    row.Type = "VID";
    row.Fichier = "films/rising.mp4";
    row.Titre = "Rising";
    row.properties = std::string(R"({"audience":")") + audience + R"("})";
    ElementsTest::Furnish(std::move(level));
    // The element can be there before its record is. The type is filled in with the record, so the
    // film is looked up only after that.
    ASSERT_TRUE(
        Until([] { return RuntimeMadeObject::WithId("13") && !RuntimeMadeObject::WithId("13")->mytype.empty(); }));
    film = Ref<FilmPlayer>(Element().node().Below<FilmPlayer>());
  }
  RuntimeMadeObject& Element() { return *RuntimeMadeObject::WithId("13"); }
  void Press(const char* button) {
    // Applies the properties at once, so that the buttons are up to date before one of them is
    // looked up.
    Element().node().Get<QueltElementTraits>()->Wear();
    Element().node().Find(button)->Get<Button>()->Press();
  }
  // Somebody else in the room, who notes what is said of the film.
  struct Listener final : Object {
    Own<RoomView> view;
    std::vector<bool> plays;
    std::vector<float> times;
    void Playing(bool playing) { plays.push_back(playing); }
    void Time(float seconds) { times.push_back(seconds); }
    // Counts as one entry in both lists, like a Playing and a Time call together.
    void State(bool playing, float seconds) {
      Playing(playing);
      Time(seconds);
    }
  };
  Own<Listener> Listen(const std::string& name) {
    Guest& guest = Meet(name);
    auto listener = Make<Listener>();
    listener->view = Make<RoomView>(*guest.client);
    // Calls find their way by this id: with that of the element, the listener gets what is meant
    // for the element in its own client.
    listener->view->SetId(Element().node().Get<NetView>()->id());
    listener->view->calls.Add("RPC_Set_Media_Playing", listener.Get(), &Listener::Playing);
    listener->view->calls.Add("RPC_Set_Media_Time", listener.Get(), &Listener::Time);
    listener->view->calls.Add("RPC_Set_Media_State", listener.Get(), &Listener::State);
    // EXPECT and not ASSERT, because ASSERT returns without a value and this method has one to
    // return.
    EXPECT_TRUE(Until([&] { return guest.In(); }));
    // Lets the calls that the room kept come in, so a late listener already has them when the test
    // gets it.
    CatchUp();
    return listener;
  }
};

TEST_F(SharedFilmTest, ReachesThoseWhomItsPropertiesName) {
  Enter();
  Furnish("me");
  Own<Listener> lena = Listen("lena");
  struct Case {
    const char* audience;
    size_t now, later;  // calls that are heard
  };
  // With "me" nobody else is told. With "later" both Lena and whoever comes after the call hear
  // it; with "room" only Lena does, who is there at that moment.
  for (const Case& one : {Case{"me", 0, 0}, Case{"later", 1, 1}, Case{"room", 1, 0}}) {
    Element().SetElementBlob(std::string(R"({"audience":")") + one.audience + R"("})");
    CatchUp();
    // Changing the audience may itself be heard, so the counting starts after it has gone through.
    lena->plays.clear();
    Press("Listen");
    ASSERT_TRUE(Until([&] { return film->playing(); })) << one.audience;
    CatchUp();  // the room has heard of it before anybody else comes
    Own<Listener> late = Listen(std::string("late-") + one.audience);
    EXPECT_EQ(lena->plays.size(), one.now) << one.audience;
    EXPECT_EQ(late->plays.size(), one.later) << one.audience;
    lena->times.clear();
    Press("Stop");
    ASSERT_TRUE(Until([&] { return !film->playing() && film->time() == 0; })) << one.audience;
    CatchUp();
    EXPECT_EQ(lena->times.size(), 2 * one.now) << one.audience;  // before it stops and after
  }
}

TEST_F(SharedFilmTest, WhoWasAwayForAMomentHearsAndIsHeard) {
  Enter();
  Furnish("room");
  Own<Listener> lena = Listen("lena");
  // Lena was met last, so she is the last of the others.
  RoomClient &hers = *others.all.back()->client, &mine = Multiplayer::Client();
  hers.line()->Break();
  // She is away but not gone: the room still has her, marked inactive. Only then is the button
  // pressed, so she cannot have heard it on the old line.
  ASSERT_TRUE(Until([&] { return !hers.room() && mine.room()->Find(hers.me().actor)->inactive; }));
  Press("Listen");
  ASSERT_TRUE(Until([&] { return film->playing(); }));
  // The whole list is compared: the call reaches her once, not a second time after her return.
  EXPECT_TRUE(Until([&] { return lena->plays == std::vector{true}; })) << "she is back";

  mine.line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Pressed outside the room: the film stops here at once, and Lena hears of it when we are back.
  Press("Stop");
  ASSERT_TRUE(Until([&] { return !film->playing(); }));
  EXPECT_TRUE(Until([&] { return lena->plays == std::vector{true, false}; })) << "we are back";
}

TEST_F(SharedFilmTest, WhatTheOthersPlayGoesOnForWhoComesBack) {
  Enter();
  Furnish("room");
  Own<Listener> lena = Listen("lena");
  // Otherwise the film could reach its end after three seconds and stop by itself during a wait.
  film->loop = true;
  const auto hear = [&](bool playing, float seconds) {
    lena->view->Call(CallTo::Others, "RPC_Set_Media_State", playing, seconds);
    // A playing film moves on, so its place is compared only when it is paused.
    return Until([&] { return film->playing() == playing && (playing || std::abs(film->time() - seconds) < 0.1); });
  };
  EXPECT_TRUE(hear(true, 1));
  EXPECT_TRUE(hear(false, 2));
  // Once the element is for "me" alone, calls from others are not followed either. The film was
  // paused by the call before and has to stay so.
  Element().SetElementBlob(R"({"audience":"me"})");
  CatchUp();
  lena->view->Call(CallTo::Others, "RPC_Set_Media_State", true, 0.0f);
  CatchUp();
  EXPECT_FALSE(film->playing());
}

TEST_F(SharedFilmTest, IsOverForTheNextGroup) {
  Enter();
  Furnish("later");
  Press("Listen");
  ASSERT_TRUE(Until([&] { return film->playing(); }));
  PutBack::All();
  ASSERT_TRUE(Until([&] { return !film->playing() && film->time() == 0; }));
  CatchUp();
  // The late guest gets a single call. The one that started the film is no longer kept, or the
  // list would begin with true.
  EXPECT_EQ(Listen("lena")->plays, std::vector<bool>{false}) << "who comes later sees it stand as well";
}

TEST_F(SharedFilmTest, AFilmAroundPeoplePlaysByItselfUntilSomebodyPausesIt) {
  Enter();
  Furnish("room");
  Element().SetElementBlob(R"({"mode":"sphere"})");
  ASSERT_TRUE(Until([&] { return film->playing(); }));
  Element().SetMediaPlaying(false);
  ASSERT_TRUE(Until([&] { return !film->playing(); }));
  // Long enough for the film to start again by itself if the pause were not remembered. Putting
  // everything back forgets the pause.
  stage.Run(1);
  EXPECT_FALSE(film->playing());
  PutBack::All();
  EXPECT_TRUE(Until([&] { return film->playing(); })) << "for the next group";
}

// One window at a time, over everything.
TEST_F(SharedFilmTest, OpensOverTheWholeScreen) {
  Enter();
  Furnish("room");
  Element().SetMediaPlaying(true);
  // Waits for a first picture, so that the window opens on a film that is already under way.
  ASSERT_TRUE(Until([&] { return film->picture() > 0; }));
  auto& grow = *Element().node().Get<QueltVideoGrow>();
  grow.Grow();
  stage.Run(0.2);
  ASSERT_TRUE(FilmWindow::IsOpen());
  EXPECT_TRUE(QueltWorldClicks::Blocked());
  EXPECT_TRUE(QueltMoveLock::Held());
  stage.Click("QueltVideoWindow/Scrim/Card/Transport/Play");
  EXPECT_TRUE(Until([&] { return !film->playing(); }));
  stage.Find("QueltVideoWindow/Scrim/Card/Transport/Volume").Get<Slider>()->SetValue(0.5f);
  // The slider changes the loudness for this listener, kept apart in the traits as their local
  // gain.
  EXPECT_EQ(Element().node().Get<QueltElementTraits>()->LocalGain(), 0.5f);
  Slider& seek = *stage.Find("QueltVideoWindow/Scrim/Card/Transport/Seek").Get<Slider>();
  // A click lands in the middle of the slider, so the film goes to half its length.
  stage.Click(seek.node());
  EXPECT_TRUE(Until([&] { return std::abs(film->time() - film->length() / 2) < 0.1; })) << film->time();
  grow.Grow();  // again: still one
  stage.Run(0.2);
  stage.Press(Key::Escape);
  stage.Run(0.1);
  // One Escape is enough though Grow was called twice, and the hold on moving is released with the
  // window.
  EXPECT_FALSE(FilmWindow::IsOpen() || QueltMoveLock::Held());
  // Seconds are cut off, not rounded: 59.99 is still 0:59. Minutes go on past an hour, so 3600 is
  // 60:00, and a time below zero is shown as 0:00.
  for (const auto& [seconds, said] : {std::pair(59.99, "0:59"), {75.9, "1:15"}, {3600.0, "60:00"}, {-1.0, "0:00"}})
    EXPECT_EQ(FilmWindow::Said(seconds), said);
}

TEST_F(SharedFilmTest, OpensLargeThoughNobodyHasPlayedItHere) {
  Enter();
  Furnish("room");
  // Without a target the film has not been opened yet; the window has to see to that, or it would
  // have neither picture nor length.
  ASSERT_FALSE(film->target);
  Element().node().Get<QueltVideoGrow>()->Grow();
  ASSERT_TRUE(FilmWindow::IsOpen());
  EXPECT_TRUE(Until([&] { return film->target && film->length() > 2; }));
  stage.Run(0.1);
  EXPECT_EQ(stage.Find("QueltVideoWindow/Scrim/Card/Transport/Clock").Get<Label>()->text(), "0:00 / 0:03");
  Slider& seek = *stage.Find("QueltVideoWindow/Scrim/Card/Transport/Seek").Get<Slider>();
  stage.Click(seek.node());
  EXPECT_TRUE(Until([&] { return std::abs(film->time() - film->length() / 2) < 0.1; })) << film->time();
  // Seeking in a film that stands shows another picture but does not start it.
  EXPECT_FALSE(film->playing());
}

TEST_F(SharedFilmTest, AHiddenOneHasNoButtons) {
  Enter();
  Furnish("room");
  Element().SetElementBlob(R"({"buttons":true})");
  // Looks the button up anew each time it is asked, as it is polled while the element changes.
  const auto listen = [&] { return Element().node().Find("Listen")->active(); };
  ASSERT_TRUE(Until(listen, 5));
  Element().Tell("RPC_SetMeshRenderer", false);
  EXPECT_TRUE(Until([&] { return !listen(); }, 5));
}

// Lena plays it, and is gone again before anybody else has come.
TEST_F(SharedFilmTest, WhoComesLateSeesTheSameMoment) {
  Guest& lena = Come("lena");
  auto view = Make<RoomView>(*lena.client);
  view->SetId(PlaceAs(lena, "SceneMaker/VideoPrefab", "13", 4));
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Media_Time", 0.5f);
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Media_Playing", true);
  // Taken right after the calls, so at any later moment the film should be at 0.5 plus the time
  // since then.
  double began = lena.client->Seconds();
  ASSERT_TRUE(Until([&] { return lena.client->Seconds() > began + 1; }));
  Enter();
  Furnish("later");
  film->loop = true;  // however long the way in takes
  double place = -1, moment = 0;
  // Place and expected moment are noted together, inside the seek. Read afterwards, they would
  // drift apart while the film plays.
  film->seeked.Listen(film.Get(), [&, one = film.Get()] {
    place = one->time();
    moment = 0.5 + Now() - began;
  });
  ASSERT_TRUE(Until([&] { return place >= 0; }));
  EXPECT_TRUE(film->playing());
  EXPECT_GT(moment, 1.5);
  // The film goes round, so whole lengths are taken out of the difference: 0.7 against 3.7 is 0 in
  // a film of three seconds. The remainder is the nearest one, so two places on either side of the
  // seam count as close.
  EXPECT_NEAR(std::remainder(place - moment, film->length()), 0, 0.3);
  // The listener writes to variables of this test, and the calls below seek again.
  film->seeked.Clear();

  // Paused, everybody sees the same picture, also in a film that was never open.
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Media_Playing", false);
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Media_Time", 2.0f);
  ASSERT_TRUE(Until([&] { return !film->playing() && film->time() == 2; }));
  // Closes the film, so the next time has to open it just to show a picture. Second 1 is picture
  // 25, at 25 pictures a second.
  film->Stop();
  view->Call(CallTo::EveryoneInOrderKept, "RPC_Set_Media_Time", 1.0f);
  EXPECT_TRUE(Until([&] { return film->picture() == 25; }));
  EXPECT_FALSE(film->playing());
}

}  // namespace

TEST(FirstSpace, ShowsAFilmThatComesOverTheNetworkAndStaysTogether) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  auto element = std::ranges::find(RuntimeMadeObject::All.Get(), "myvideo", &RuntimeMadeObject::mytype);
  ASSERT_NE(element, RuntimeMadeObject::All->end());
  Node& node = (*element)->node();
  FilmPlayer& film = *node.Below<FilmPlayer>();
  QueltVideoPlayers::Aim(film, ApiConnection::Instance->Link((*element)->spawnedLink));
  ASSERT_TRUE(film.address.starts_with("https://")) << film.address;
  (*element)->SetMediaPlaying(true);
  ASSERT_TRUE(mila.Until([&] { return film.picture() > 0; }));

  struct Case {
    double said, place;
  };
  // A place 2.5 seconds away is left alone, and so are Nowhere and a time that is no number. 12.5
  // is far enough off to be followed. 1e9 is brought back to 23.95, which is 0.05 before the end.
  for (const Case& one : {Case{2.5, 0}, Case{VideoSynchronizer::Nowhere, 0},
                          Case{std::numeric_limits<double>::quiet_NaN(), 0}, Case{12.5, 12.5}, Case{1e9, 23.95}}) {
    // Back to the beginning for each case, so that the distance is the place that was said.
    film.SetTime(0);
    RoomList values{one.said};
    StreamReader reader(values);
    // Hands the value to the view as if it had come in from the room, without a second client.
    node.Get<NetView>()->view().Reading(reader, {});
    EXPECT_NEAR(film.time(), one.place, 0.1) << one.said;
  }

  // Whoever comes near the sound may listen to it.
  auto melody = std::ranges::find(RuntimeMadeObject::All.Get(), "myaudio", &RuntimeMadeObject::mytype);
  ASSERT_NE(melody, RuntimeMadeObject::All->end());
  QueltElementTraits& sound = *(*melody)->node().Get<QueltElementTraits>();
  Node& player = PlayerNetworkSetup::Instance->node();
  player.SetPosition((*melody)->node().position() + Vector3{1, -1.2f, 0});
  QueltInteractable* listen = nullptr;
  // The interactable is looked up in each round, as it may appear only when the player is near.
  ASSERT_TRUE(mila.Until([&] { return (listen = (*melody)->node().Get<QueltInteractable>()) && listen->IsShowing(); }));
  listen->Use();
  ASSERT_TRUE(mila.Until([&] { return sound.Running() && listen->promptKey == "look.clickPlay.pause"; }));
  // Raises the count as a conversation would. The sound has to stop without another click, and the
  // prompt has to offer playing again.
  ++ListenPrompt::Conversations.Get();  // somebody talks: one wants to hear that
  EXPECT_TRUE(mila.Until([&] { return !sound.Running() && listen->promptKey == "look.clickPlay.play"; }));

  film.Stop();
  film.certificate.clear();  // nobody else vouches for the service
  bool failed = false;
  // Set before Play, so the failure cannot come before somebody listens for it.
  film.failed.Listen(&film, [&](std::string) { failed = true; });
  film.Play();
  EXPECT_TRUE(mila.Until([&] { return failed; }));
}
