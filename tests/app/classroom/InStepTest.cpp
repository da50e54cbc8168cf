// Films and sounds that the whole room hears: where they are, whoever comes when.
#include "app/network/Multiplayer.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/QueltFilmStill.h"
#include "engine/interface/controls/Control.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/RoomsTest.h"

namespace {

// Each row runs with the clock at 100, and its place holds the time it was said, the place then
// and whether it plays. "plays" was said at 90 from 20, so ten seconds later it is at 30. From 55
// the same ten seconds lead to 65, past the length of 60: that is over without a loop and 5 with
// one.
TEST(MediaPlace, IsWhereTheRoomsClockSays) {
  struct Case {
    const char* what;
    MediaPlace place;
    double length;
    bool loops;
    // Empty stands for a film or sound that is over, which differs from a place at its very end:
    // the paused row at 70 is held to 60 and still has a value.
    std::optional<double> at;  // at the time 100
  };
  // The list's type is spelled out because nested braces alone give the loop nothing to deduce a
  // type from.
  for (const Case& one :
       std::initializer_list<Case>{{"plays", {90, 20, true}, 60, false, 30},
                                   {"paused", {90, 20, false}, 60, false, 20},
                                   {"over", {90, 55, true}, 60, false, {}},
                                   {"round again", {90, 55, true}, 60, true, 5},
                                   {"paused at its end", {90, 70, false}, 60, false, 60},
                                   {"said by a clock that runs ahead", {101, 20, true}, 60, false, 20},
                                   {"before its beginning", {100, -3, true}, 60, false, 0}}) {
    const std::optional<double> at = one.place.At(100, {one.length, one.loops});
    EXPECT_EQ(at.has_value(), one.at.has_value()) << one.what;
    // Reading an empty optional is undefined, so the numbers are compared when both sides have
    // one; a mismatch has already been reported by the line before.
    if (at && one.at) EXPECT_NEAR(*at, *one.at, 1e-6) << one.what;
  }
}

// A sound of a minute, which the test keeps in step by a clock of its own.
struct InStepTest : testing::Test {
  Stage stage;
  // 60000 samples at a rate of 1000 make the sixty seconds. The clip is set while the source is
  // being made.
  Ref<SoundSource> sound = stage.Add("Sound").Add<SoundSource>([](SoundSource& made) {
    SoundData data;
    data.rate = 1000;
    data.samples.resize(60000);
    made.clip = Make<SoundClip>("hum", std::move(data));
  });
  // Takes the address of the member above, and members are initialised in the order they are
  // declared, so this has to stay below the sound.
  PlayedMedia media{nullptr, {&sound, 1}};
  InStep step;
  double now = 1000;
  // Runs the stage and the clock forward by the same 0.2 seconds before each correction, five
  // times a second. The count is cut to a whole number, so whatever is left under 0.2 seconds is
  // dropped.
  void Follow(const MediaPlace& place, double seconds) {
    for (int i = 0; i < static_cast<int>(seconds * 5); ++i) {
      stage.Run(0.2);
      now += 0.2;
      EXPECT_TRUE(step.Keep(media, place, now));
    }
  }
};

TEST_F(InStepTest, WhoIsALittleOffGetsThereWithoutAJump) {
  sound->Play();
  // Said at 1000 and kept so while the clock moves on, which is why the last check takes 1000 away
  // again.
  const MediaPlace place{now, 0.4, true};  // the others are ahead
  double last = sound->time();
  for (int i = 0; i < 100; ++i) {
    Follow(place, 0.2);
    // A step may cover 0.17 to 0.23 seconds. Jumping the 0.4 at once would show as a step of about
    // 0.6, while catching up by at most 0.03 a step takes some 14 of the 100 steps.
    EXPECT_NEAR(sound->time() - last, 0.2, 0.03);
    last = sound->time();
  }
  EXPECT_NEAR(sound->time(), 0.4 + now - 1000, 0.02);
  EXPECT_EQ(sound->pitch, 1) << "and then as fast as it is";
}

TEST_F(InStepTest, WhoIsFarOffJumps) {
  sound->Play();
  Follow({now, 30, true}, 0.2);
  EXPECT_NEAR(sound->time(), 30.2, 0.05);
  // The clock stands at 1040.2 now, so the place would be 30 + 40.2 = 70.2, beyond the minute, and
  // Keep has to answer false.
  now += 40;
  EXPECT_FALSE(step.Keep(media, {1000, 30, true}, now)) << "over meanwhile";
}

// ---- in a room, with a film of three seconds

struct RoomFilmTest : RoomsTest {
  // The number at the end of the room property's name in Tell; the two have to change together.
  static constexpr int32_t View = 900;
  FilmPlayer* film = nullptr;
  AudioAndVideoPlayer* player = nullptr;
  // A static switch, set before Hang makes a player.
  RoomFilmTest() { FilmPlayer::patient = true; }
  // Puts the player and its view on the wall, with the film and the buttons on nodes below. The
  // view gets its number before the player is given it, as the property is named by that number.
  void Hang() {
    Node& wall = stage.Add("Wall");
    film = &wall.AddChild("Screen").Add<FilmPlayer>(
        [](FilmPlayer& made) { made.address = Fixture("engine/film/rising.mp4"); });
    film->loop = true;
    Node& plate = wall.AddChild("Buttons");
    player = &wall.Add<AudioAndVideoPlayer>([&](AudioAndVideoPlayer& made) {
      made.startBtn = plate.AddChild("Start").Add<Button>();
      made.stopBtn = plate.AddChild("Stop").Add<Button>();
      made.pauseBtn = plate.AddChild("Pause").Add<Button>();
    });
    NetView& view = wall.Add<NetView>();
    view.view().SetId(View);
    player->UsePhotonView(view);
  }
  // Writes the property through a guest's own client, so that the player under test learns of it
  // from the room and not by a call.
  void Tell(Guest& guest, RoomValue value) { guest.client->SetRoomProperties({{"quelt.av.900", value}}); }
  double Now() { return Multiplayer::Client().Seconds(); }
  // The way round the loop counts, not the plain difference: with three seconds, a film at 2.95
  // and a place of 0.05 are 0.1 apart, not 2.9.
  double Apart(double place) { return std::abs(std::remainder(film->time() - place, film->length())); }
};

TEST_F(RoomFilmTest, WhoComesLateIsWhereTheOthersAre) {
  Guest& lena = Come("lena");
  const double began = lena.client->Seconds();
  Tell(lena, RoomList{began, 1.0f, true});
  Enter();
  Hang();
  // The film began at 1.0, so it should be at 1 plus the time since then. Its length is used once
  // it is prepared.
  ASSERT_TRUE(Until([&] { return film->playing() && film->IsPrepared() && Apart(1 + Now() - began) < 0.2; }));
  EXPECT_TRUE(player->stopBtn->node().active());
  EXPECT_FALSE(player->startBtn->node().active());

  // Paused, it shows the same picture, also where it was never open; a value that makes no sense stops nothing else.
  Tell(lena, RoomList{Now(), 2.0f, false});
  ASSERT_TRUE(Until([&] { return !film->playing() && film->time() == 2; }));
  Tell(lena, std::string("nonsense"));
  // A string where a list belongs counts as nothing said: the film is back at 0 and can be
  // started.
  ASSERT_TRUE(Until([&] { return film->time() == 0 && player->startBtn->node().active(); }));
}

TEST_F(RoomFilmTest, WhoComesWhileItIsPausedGoesOnSeeingThatPicture) {
  Guest& lena = Come("lena");
  Tell(lena, RoomList{lena.client->Seconds(), 2.0f, false});
  Enter();
  Hang();
  ASSERT_TRUE(Until([&] { return film->time() == 2; }));
  stage.Run(5);
  // Neither may a still be waiting nor may the film have one, since the paused picture itself is
  // what should be seen.
  EXPECT_FALSE(QueltFilmStill::AnyWaiting() || film->node().Get<QueltFilmStill>());
  EXPECT_EQ(film->time(), 2);
}

TEST_F(RoomFilmTest, OneThatIsShownLateHasItsPicture) {
  Hang();
  player->node().SetPosition({0, 0, 5});
  stage.Run(1);
  player->node().SetActive(false);
  stage.Run(1);
  player->node().SetActive(true);
  EXPECT_TRUE(Until([&] {
    // Looked up anew at each try, since there may be none yet.
    const auto* still = film->node().Get<QueltFilmStill>();
    return still && still->Taken();
  }));
}

TEST_F(RoomFilmTest, OneThatHasEndedBeginsAnew) {
  Enter();
  Hang();
  film->loop = false;
  player->startBtn->Press();
  ASSERT_TRUE(Until([&] { return film->playing(); }));
  // Asks the room again at each call, so that later checks see the present list and hold no
  // pointer to an old one.
  const auto said = [] { return Multiplayer::Client().room()->properties.Get<RoomList>("quelt.av.900"); };
  ASSERT_TRUE(said());
  EXPECT_EQ((*said())[1], RoomValue(0.0f));
  player->Seek(2.9);
  // Ends a tenth of a second after the seek. The time above 2 tells a film that ran out from one
  // set back to 0.
  ASSERT_TRUE(Until([&] { return !film->playing() && film->time() > 2; }));
  player->Play();
  ASSERT_TRUE(Until([&] { return film->playing() && film->time() < 2; }));
  EXPECT_EQ((*said())[1], RoomValue(0.0f));
  player->SetVolume(0.3f);
  player->Stop();
  // A list with a time and nothing else means stopped, as in what lena says below.
  EXPECT_TRUE(Until([&] { return said()->size() == 1 && !film->playing(); }));
}

// Somebody presses "play" without a line, and the class plays and stops it. Back in the room, the last word counts.
TEST_F(RoomFilmTest, WhoWasAwayStartsItOnlyIfTheyPressedLast) {
  Guest& lena = Come("lena");
  Enter();
  Hang();
  // Four rounds: the line is cut or falls silent, and the press comes before or after what lena
  // does.
  for (const auto& [isSilent, isLast] :
       {std::pair(false, false), std::pair(false, true), std::pair(true, false), std::pair(true, true)}) {
    SCOPED_TRACE(isSilent ? "nothing gets through" : "cut");
    RoomLine& line = *Multiplayer::Client().line();
    // Frozen and muted, the client isn't told that it is cut off, so there is no wait here for it
    // to leave the room.
    if (isSilent) {
      line.Freeze(true);
      line.Mute(true);
    } else {
      line.Break();
      ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
    }
    if (!isLast) player->Play();
    // The pauses let time pass between the presses, so that it can be told which came last.
    others.Run(0.05);
    Tell(lena, RoomList{lena.client->Seconds(), 0.0f, true});
    others.Run(0.05);
    Tell(lena, RoomList{lena.client->Seconds()});
    others.Run(0.05);
    if (isLast) player->Play();
    if (isSilent) {  // her program finds out
      stage.Frame();
      line.Break();
      ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
    }
    ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
    CatchUp();
    EXPECT_EQ(film->playing(), isLast);
    // Read from lena's side: the room has to agree with the film, with more than a time in the
    // list if it plays.
    const RoomList* said = lena.client->room()->properties.Get<RoomList>("quelt.av.900");
    EXPECT_EQ(said && said->size() > 1, isLast);
    // The next round has to begin with a stopped film, and CatchUp lets that arrive first.
    if (isLast) player->Stop();
    CatchUp();
  }
}

}  // namespace
