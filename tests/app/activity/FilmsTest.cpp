// Films made of the space itself.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/paths/QueltPlaces.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/FilmReel.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/stage/HeadsetCinema.h"
#include "app/classroom/props/QueltWebWindow.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"
#include "tests/app/activity/FilmText.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

TEST(FilmData, KeepsDefaultsForWhatIsMissing) {
  // Wrong values count as missing ones: a null kind, a position with two numbers instead of three
  // and an empty rotation all fall back to the defaults instead of spoiling the film.
  const CutsceneBlock block = FilmOf(
      R"({"shots":[{"id":"s1","kind":null,"from":{"p":[1,2],"r":[]}},{"id":"s2","at":4,"len":2}],"music":[{"cue":{"action":"stop"}}]})");
  EXPECT_EQ(block.length, 12);
  EXPECT_TRUE(block.skippable && block.letterbox && !block.forceSubtitles);
  ASSERT_EQ(block.shots.size(), 2u);
  EXPECT_EQ(block.shots[0].kind, ShotClip::Still);
  EXPECT_EQ(block.shots[0].from.Position(), Vector3());
  EXPECT_EQ(block.shots[0].from.Rotation(), Quaternion());
  EXPECT_EQ(block.shots[1].End(), 6);
  EXPECT_EQ(block.music[0].cue.fade, 2);
  // Writing a film and reading it again must give an equal one, including the defaults that were
  // filled in.
  EXPECT_EQ(FilmOf(Record::Write(block, Record::Blocks)), block);
}

TEST(FilmData, KeepsPosesToAThousandth) {
  // These values lie exactly between two thousandths and can be held exactly by a float, so they
  // show how ties go: 62.5 becomes 62 and 187.5 becomes 188, to the even one, and the same below
  // zero.
  for (const auto& [value, rounded] : {std::pair{0.0625f, 0.062f}, {0.1875f, 0.188f}, {-0.0625f, -0.062f}})
    EXPECT_EQ(CameraPose::R(value), rounded);
  const CameraPose left = CameraPose::Of({0, 1.7f, 0.001f}, Quaternion::Around(Up, -10));
  // Angles are stored from 0 upwards, so -10 degrees becomes 350.
  EXPECT_FLOAT_EQ(left.r[1], 350);
  // A pose at height 1.7 above the origin counts as not set, even when it is turned by 90 degrees.
  // A thousandth along z is enough to make it a real one, so rounding may not swallow that.
  EXPECT_TRUE(left.Set());
  EXPECT_FALSE(CameraPose::Of({0, 1.7f, 0}, Quaternion::Around(Up, 90)).Set());
}

TEST(FilmData, FindsItsClips) {
  CutsceneBlock block;
  // Adds a shot with nothing but an id and a start, in the order of the calls.
  const auto shot = [&](const char* id, float at) {
    ShotClip clip;
    clip.id = id;
    clip.at = at;
    block.shots.push_back(clip);
  };
  EXPECT_EQ(block.ShotAt(1), nullptr);
  shot("s1", 0);
  // Slightly later than the 2 s asked for below. Times that close have to count as reached, or the
  // shot before would still be found at its successor's start.
  shot("s3", 2.00005f);
  shot("x", 2.00005f);
  shot("y", 5);
  EXPECT_EQ(block.ShotAt(2), &block.shots[2]) << "of two that begin together the later one counts";
  // The lowest free number is taken, not the one after the highest: s1 and s3 are in use, so s2 is
  // next.
  EXPECT_EQ(block.FreeId("s"), "s2");
  // Ids are shared by all kinds of clips. Once an act is called s2, a new shot has to go on to s4.
  block.acts.emplace_back().id = "s2";
  EXPECT_EQ(block.FreeId("s"), "s4");
  // All() lists the acts after the shots, and it points at the film's own clips instead of copying
  // them.
  EXPECT_EQ(block.All().back(), &block.acts[0]);
  EXPECT_EQ(block.Find("S1"), nullptr);

  // A copy equals the act in all its values but is not the film's own clip. Remove goes by
  // identity, so it refuses the copy and accepts the original below.
  const ActClip stranger = block.acts[0];
  EXPECT_FALSE(block.Remove(stranger));
  EXPECT_TRUE(block.Remove(*block.Find("s3")));
  EXPECT_TRUE(block.Remove(block.acts[0]));
  // Five clips less "s3" and the act leaves s1, x and y.
  EXPECT_EQ(block.All().size(), 3u);
}

// ---- what the camera sees

// Two shots: it moves 4 m along x within 4 s, then stands elsewhere.
CutsceneBlock TwoShots(const char* next, const char* motion = ShotClip::Constant) {
  // The first shot covers 0 to 4 s and the second begins at 5, which leaves a gap of one second.
  // The first has a wide lens of 70 degrees, while the second keeps the default of 50.
  CutsceneBlock film;
  ShotClip first;
  first.kind = ShotClip::Ab;
  first.len = 4;
  first.from.p = {0, 0, 0};
  first.to.p = {4, 0, 0};
  first.from.r = first.to.r = {0, 0, 0};
  first.motion = motion;
  // How the picture passes to the following shot is kept in the shot that ends, not in the one
  // that begins.
  first.next = next;
  first.lens = ShotClip::Wide;
  ShotClip second;
  second.at = 5;
  second.from.p = {0, 10, 0};
  second.from.r = {0, 90, 0};
  film.shots = {second, first};  // in any order
  return film;
}

TEST(FilmReel, PutsTheCameraWhereItBelongs) {
  // Smooth eases by 3t² - 2t³: after 1 of 4 s, t is 0.25, which gives 0.15625, and of 4 m that is
  // 0.625. At 4.9 s, in the gap, the camera rests where the first shot ended. A blend starts with
  // the second shot and takes 1 s, so at 5.5 s position and field of view are halfway: (2, 5, 0)
  // and 60.
  const struct {
    const char *next, *motion;
    float time;
    Vector3 at;
    float fov;
  } cases[]{
      {ShotClip::Cut, ShotClip::Constant, 1, {1, 0, 0}, 70}, {ShotClip::Cut, ShotClip::Smooth, 1, {0.625f, 0, 0}, 70},
      {ShotClip::Cut, ShotClip::Smooth, 2, {2, 0, 0}, 70},   {ShotClip::Cut, ShotClip::Smooth, 4.9f, {4, 0, 0}, 70},
      {ShotClip::Cut, ShotClip::Smooth, 5, {0, 10, 0}, 50},  {ShotClip::Blend, ShotClip::Smooth, 5.5f, {2, 5, 0}, 60},
      {ShotClip::Blend, ShotClip::Smooth, 6, {0, 10, 0}, 50}};
  for (const auto& [next, motion, time, at, fov] : cases) {
    SCOPED_TRACE(std::string(next) + " " + motion + " " + std::to_string(time));
    const auto view = FilmReel(TwoShots(next, motion)).At(time);
    ASSERT_TRUE(view);
    EXPECT_LT(Distance(view->position, at), 0.001f) << view->position.x << " " << view->position.y;
    EXPECT_NEAR(view->fov, fov, 0.001f);
  }
  // Before the first shot there is no view at all, and callers have to expect an empty result.
  CutsceneBlock later;
  later.shots.emplace_back().at = 2;
  EXPECT_FALSE(FilmReel(later).At(1));
}

TEST(FilmReel, FliesThroughAllStops) {
  // The stops are 4 m and 9 m apart, yet each leg gets the same share of the way: the middle stop
  // is reached at 0.5. A single stop is a valid path too, and the camera stays there.
  const std::vector<Vector3> stops{{0, 0, 0}, {4, 0, 0}, {4, 0, 9}};
  EXPECT_EQ(FilmReel::Along({{1, 2, 3}}, 0.7f), (Vector3{1, 2, 3}));
  for (size_t i = 0; i < stops.size(); ++i)
    EXPECT_LT(Distance(FilmReel::Along(stops, static_cast<float>(i) / 2), stops[i]), 0.001f);
}

TEST(FilmReel, VeilsThePicture) {
  CutsceneBlock film = TwoShots(ShotClip::Fade);
  FilmReel dip(film);
  // Fade darkens the picture for half a second before the second shot begins and clears it for
  // half a second after. It is fully dark at 5 s, exactly when the camera jumps.
  for (const auto& [time, amount] : {std::pair{4.5f, 0.0f}, {4.75f, 0.5f}, {5.0f, 1.0f}, {5.25f, 0.5f}, {5.5f, 0.0f}})
    EXPECT_NEAR(dip.VeilAt(time).amount, amount, 0.001f) << time;
  FadeClip in, out;
  in.colour = "#FFFFFF";
  in.len = 2;
  out.at = 8;
  out.len = 1;
  out.dir = FadeClip::Out;
  // A colour that can't be read becomes black, which the last check of this test relies on.
  out.colour = "no colour";
  // Given in the wrong order on purpose: the reel has to go by the times of the fades.
  film.fades = {out, in};
  const FilmReel fades(film);
  EXPECT_EQ(fades.VeilAt(0).colour, (Color{1, 1, 1, 1}));
  // A quarter of the 2 s fade in has passed, so three quarters of the white are left.
  EXPECT_NEAR(fades.VeilAt(0.5f).amount, 0.75f, 0.001f);
  EXPECT_NEAR(fades.VeilAt(5).amount, 1, 0.001f) << "once it is over, the shots count again";
  EXPECT_NEAR(fades.VeilAt(8.5f).amount, 0.5f, 0.001f);
  EXPECT_NEAR(fades.VeilAt(100).amount, 1, 0.001f) << "the picture stays away";
  EXPECT_EQ(fades.VeilAt(100).colour, (Color{0, 0, 0, 1}));
}

// ---- in a room: "24" is a character, "25" a film

struct Films : ElementsTest {
  // Counts of what CutscenePlayer announces: films that ended here, how many of those ended early,
  // and films that ended for all.
  int ended = 0, cutShort = 0, endedForAll = 0;
  // The camera the wearer of the view had before the film, kept to check that they get the same
  // one back.
  Ref<Camera> eyes;

  // An act that puts character "24" into a pose. The pose serves as the act's id as well, so poses
  // within one film have to differ.
  static ActClip Pose(float at, const char* pose) {
    ActClip act;
    act.id = pose;
    act.at = at;
    act.character = "24";
    act.kind = ActClip::Pose;
    act.value = pose;
    return act;
  }
  // The film lasts 4 s, but two of its poses lie at 60 and 61 s. They are never reached by
  // playing, yet at the end the character has to stand in "anim:four", the last one of all. That
  // tells a proper ending from one that merely stops.
  static CutsceneBlock Film() {
    CutsceneBlock film = TwoShots(ShotClip::Cut);
    film.length = 4;
    film.acts = {Pose(0.3f, "anim:one"), Pose(1.5f, "anim:two"), Pose(60, "anim:three"), Pose(61, "anim:four")};
    return film;
  }
  // Adds the character and the film as copies of the level's first text with their own ids and
  // properties. The film is put in as it is stored, so it goes through reading like a real one.
  static TP Level(const CutsceneBlock& film) {
    TP level = ElementsTest::Level();
    const auto add = [&](const char* id, const Json& properties) {
      TPTexte words = level.Textes[0];
      words.randomNumber = words.Id = id;
      words.properties = WriteJson(properties);
      level.Textes.push_back(words);
    };
    add("24", {{"character", {{"libraryId", "nobody"}}}});
    add("25", {{"cutscene", Record::ToTree(film, Record::Blocks)}});
    return level;
  }
  void Open(const CutsceneBlock& film = Film()) {
    // The player takes over the main camera and gives it back, so there has to be one.
    if (!Camera::Main()) stage.Add("Eyes").Add<Camera>().node().tag = "MainCamera";
    eyes = Camera::Main();
    Furnish(Level(film));
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltCutscene::Get("25"); }));
    // Listens only once the film is there, which is early enough as the tests start it after Open.
    CutscenePlayer::Ended->Listen(Action<const std::string&, bool>([this](const std::string&, bool early) {
      ++ended;
      cutShort += early;
    }));
    CutscenePlayer::EndedForAll->Listen(Action<const std::string&, const std::string&>(
        [this](const std::string&, const std::string&) { ++endedForAll; }));
  }
  // Read from the room's shared state and not from the character, so it tells what all devices
  // were told.
  static std::string PoseNow() { return std::string(QueltCreatorNet::RoomInfo("chp.24")); }
  static std::string OnScreen() { return std::string(CutscenePlayer::Watching()); }
};

TEST_F(Films, PlayForEverybodyAndGiveTheViewBack) {
  Enter();
  Open();
  // An open list of places is a window in play. The attempt with an unknown film must leave it
  // alone, and the real film must make it go.
  QueltPlaces::Open();
  // Play returns the film's length in seconds, or 0 when there is no such film.
  EXPECT_EQ(CutscenePlayer::Play("no film"), 0);
  EXPECT_TRUE(CreatorUI::Modal::AnyInPlay());
  EXPECT_EQ(CutscenePlayer::Play("25"), 4);
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  EXPECT_FALSE(CreatorUI::Modal::AnyInPlay()) << "the list of places makes room";
  EXPECT_NE(Camera::Main(), eyes.Get()) << "names turn to the film's camera";
  EXPECT_FALSE(eyes->enabled());
  EXPECT_TRUE(CutscenePlayer::IsPlaying("25"));
  ASSERT_TRUE(Until([] { return PoseNow().find("anim:one") != std::string::npos; }));
  ASSERT_TRUE(Until([] { return PoseNow().find("anim:two") != std::string::npos; }));
  // The end for all is waited for, as it is then that the room's state is settled and the film no
  // longer counts as playing.
  ASSERT_TRUE(Until([&] { return endedForAll > 0; }));
  EXPECT_FALSE(CutscenePlayer::IsPlaying("25"));
  EXPECT_EQ(Camera::Main(), eyes.Get());
  EXPECT_TRUE(PoseNow().find("anim:four") != std::string::npos) << PoseNow();
  EXPECT_EQ(ended, 1);
  EXPECT_EQ(cutShort, 0);
  EXPECT_EQ(endedForAll, 1);
}

// A notice would lie over the picture, and be gone before one has read it.
TEST_F(Films, AreNotDisturbedByNotices) {
  Enter();
  Open();
  Quelt::UI::QueltToasts::Show("New clue", Quelt::UI::ToastKind::Success, 2);
  Quelt::UI::QueltStandingNotice::Raise("garden", 0xE2C4, "The garden is on its way");
  CutscenePlayer::Play("25");
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  // True while either kind of notice can be seen. Both were raised before the film, so they may
  // need a moment to go.
  const auto isDisturbed = [&] { return stage.Find("Toast").shown() || stage.Find("Signs").shown(); };
  EXPECT_TRUE(Until([&] { return !isDisturbed(); }));
  EXPECT_EQ(OnScreen(), "25") << "they go while it plays";
  ASSERT_TRUE(Until([] { return OnScreen().empty(); }));
  stage.Run(1.5);
  // The toast still has to be seen after a film of 4 s, so its time must not have run out behind
  // the picture.
  EXPECT_TRUE(stage.Has("Toast") && stage.Find("Toast").shown());
  EXPECT_TRUE(stage.Find("Signs").shown());
}

TEST_F(Films, ThatBeginFarAheadHoldNobody) {
  Enter();
  Open();
  const auto later = static_cast<int64_t>(QueltPresent::Now()) + 60000;
  // Writes the room's entry by hand, as if the film had been started with a beginning far in the
  // future. Taking it at its word would hold everybody until then, so it isn't shown and the entry
  // is cleared away.
  QueltCreatorNet::SetRoomInfo(CutscenePlayer::RoomKey, WriteJson({{"id", "25"}, {"t0", later}}));
  stage.Frame();
  EXPECT_EQ(OnScreen(), "");
  EXPECT_TRUE(Until([] { return QueltCreatorNet::RoomInfo(CutscenePlayer::RoomKey).empty(); }));
}

TEST_F(Films, CutShortLeaveTheirCharactersAsInTheEnd) {
  Enter();
  Open();
  CutscenePlayer::Play("25");
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  std::vector<std::string> poses;
  // Notes each pose that differs from the one before, so poses passed through on the way to the
  // last would be caught even if they were replaced at once.
  QueltCreatorNet::RoomChanged->Listen(Action<const RoomTable&>([&](const RoomTable&) {
    if (poses.empty() || poses.back() != PoseNow()) poses.push_back(PoseNow());
  }));
  CutscenePlayer::StopForEveryone();
  ASSERT_TRUE(Until([] { return OnScreen().empty(); }));
  // Lets the room's last changes arrive before the pose is read.
  CatchUp();
  EXPECT_TRUE(PoseNow().find("anim:four") != std::string::npos) << PoseNow();
  EXPECT_EQ(cutShort, 1);
  EXPECT_LE(poses.size(), 2u) << "all that would have happened on the way is left out";
}

TEST_F(Films, PutWindowsAwayAndBringThemBack) {
  Enter();
  Open();
  // Makes a shown window with text in its field. The text tells later whether the window was only
  // hidden or built anew.
  const auto window = [&](const char* name) {
    Own<CreatorModal> made = CreatorUI::MakeModal(name, "common.close", 400);
    CreatorUI::Field(*made->body, "", "", {}).SetText("as it was");
    made->Show(true);
    return made;
  };
  const Own<CreatorModal> open = window("Open"), closed = window("Closed");
  CutscenePlayer::Play("25");
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  // The window's canvas is switched off while the window itself stays open. The hold on the
  // pointer has to go too, or the film would play with the pointer still claimed.
  EXPECT_FALSE(open->canvas->enabled());
  EXPECT_FALSE(QueltPointerMode::IsHeld());
  // Closed while it was hidden. The end of the film must bring back only what is still open, so
  // this one stays away.
  closed->Show(false);
  ASSERT_TRUE(Until([] { return OnScreen().empty(); }));
  EXPECT_TRUE(open->canvas->enabled() && open->IsShown());
  EXPECT_EQ(open->body->node().Below<TextField>()->text(), "as it was");
  // One of the two windows is left and holds the pointer again. Closing it has to release the
  // pointer, which shows that hiding and showing didn't leave a second hold behind.
  EXPECT_TRUE(QueltPointerMode::IsHeld());
  EXPECT_FALSE(closed->canvas->enabled());
  open->Show(false);
  EXPECT_FALSE(QueltPointerMode::IsHeld());
}

// It lay over the film, and over what came to everybody, for as long as somebody left it open.
TEST_F(Films, AreNotCoveredByWhatSomebodyReadsAlone) {
  Enter();
  Open();
  QueltWebWindow::Open("https://example.org");
  ViewImageOnClickManager::Show(Quelt::UI::QueltSprites::Circle(64), false);
  stage.Frame();
  // The page's canvas is looked up before the film and used again afterwards, so the page has to
  // be hidden and not closed.
  const Canvas& page = *stage.Find("QueltWebWindow").Get<Canvas>();
  EXPECT_TRUE(QueltPointerMode::IsHeld());
  CutscenePlayer::Play("25");
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  EXPECT_FALSE(page.enabled() || QueltPointerMode::IsHeld());
  ASSERT_TRUE(Until([] { return OnScreen().empty(); }));
  EXPECT_TRUE(page.enabled() && QueltPointerMode::IsHeld());
  bool came = false;
  // Something that is meant for everybody asks for the screen. Unlike the film, which only puts
  // the page and the picture away for a while, this has to close both, or its turn would never
  // come to be seen.
  ScreenTurns::Ask({ScreenTurns::Quiz, Action<>([&] { came = true; }), [] { return false; }});
  ASSERT_TRUE(Until([&] { return came; }));
  EXPECT_FALSE(QueltWebWindow::IsOpen() || ViewImageOnClickManager::IsOpen());
}

TEST_F(Films, AreSkippedByHoldingSpaceUnlessAWindowHasTheKeys) {
  Enter();
  Open();
  int skipped = 0;
  CutscenePlayer::Skipped->Listen(Action<const std::string&>([&](const std::string&) { ++skipped; }));
  // Played for this person alone, so that skipping it concerns nobody else.
  CutscenePlayer::Play("25", CutscenePlayer::People{{QueltCreatorNet::Me()}});
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  struct Window final : Object {};
  Own<Window> window = Make<Window>();
  // Any object can hold the pointer. While one does, keys belong to it, and 1.3 s of space must
  // not count towards skipping.
  QueltPointerMode::Hold(window.Get());
  stage.Hold(Key::Space);
  stage.Run(1.3);
  EXPECT_EQ(OnScreen(), "25") << "the space belongs to the window";
  // With its holder gone the hold ends by itself, and the key that is still down begins to count.
  window = nullptr;
  stage.Run(0.6);
  // The key is let go for 0.2 s after 0.6 s of holding. During that pause the count runs back, so
  // another 0.7 s isn't enough to skip, while 0.2 s more is.
  stage.Hold(Key::Space, false);
  stage.Run(0.2);
  stage.Hold(Key::Space);
  stage.Run(0.7);
  EXPECT_EQ(OnScreen(), "25") << "a part of it was forgotten meanwhile";
  stage.Run(0.2);
  EXPECT_EQ(OnScreen(), "");
  EXPECT_EQ(skipped, 1);
  // Skipping only takes the picture away from this person. The film itself runs on to its end, and
  // no end is announced yet.
  EXPECT_EQ(ended, 0) << "what its characters do goes on";
}

TEST_F(Films, SayHowToSkipThemAtFirstAndToWhoPressesAKey) {
  Enter();
  CutsceneBlock film = Film();
  // Long enough that the film can't end during the 5 s of waiting below, which would also take the
  // hint away.
  film.length = 30;
  Open(film);
  CutscenePlayer::Play("25");
  ASSERT_TRUE(Until([] { return OnScreen() == "25"; }));
  // Gives the interface a moment to follow before it looks for the hint.
  const auto says = [&] {
    stage.Run(0.1);
    return stage.Find("QueltPresentUI/Skip").shown();
  };
  EXPECT_TRUE(says());
  CatchUp();  // the room knows that it runs
  stage.Run(5);
  EXPECT_FALSE(says()) << "the screen is the film's";
  // A key that does nothing in a film. Whoever presses it may be looking for a way out, so the
  // hint comes back.
  stage.Press(Key::A);
  EXPECT_TRUE(says());
}

// The other device was there first and runs the film. It dies in its middle.
TEST(FilmsTakenOver, GoOnWhereTheLastDeviceHasStopped) {
  OwnSpace space{TP()};
  CutsceneBlock film = Films::Film();
  film.length = 30;
  // One pose comes before the other device dies and one well after, at 12 s, which leaves time to
  // take over in between.
  film.acts = {Films::Pose(0.3f, "anim:one"), Films::Pose(12, "anim:two")};
  space.Save(Films::Level(film));
  // The other device enters first and so decides for the room. The check of Decides() below makes
  // sure of it, as otherwise nothing would have to be taken over.
  OtherDevice other(space.service.address(), space.scene);
  ASSERT_EQ(other.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return QueltCutscene::Get("25"); }));
  ASSERT_FALSE(QueltCreatorNet::Decides());
  EXPECT_EQ(CutscenePlayer::Play("25"), 30);
  ASSERT_TRUE(space.Until([] { return Films::PoseNow().find("anim:one") != std::string::npos; }));
  EXPECT_EQ(Films::OnScreen(), "25");
  other.Kill();
  // Only the device that decides writes poses, so the second one can't come before this has
  // changed hands.
  ASSERT_TRUE(space.Until([] { return QueltCreatorNet::Decides(); }));
  int poses = 0;
  // Counts how often the character's pose is written from here on. Going through the film again
  // from its start would write "anim:one" once more and make it two.
  QueltCreatorNet::RoomChanged->Listen(
      Action<const RoomTable&>([&](const RoomTable& changed) { poses += changed.Find("chp.24") != nullptr; }));
  EXPECT_TRUE(space.Until([] { return Films::PoseNow().find("anim:two") != std::string::npos; }));
  EXPECT_TRUE(space.Until([&] { return poses > 0; }));
  // Nothing is waited for here: the condition never holds, so this just lets half a second pass in
  // which a repeated write would show.
  space.Until([] { return false; }, 0.5);
  EXPECT_EQ(poses, 1) << "what was done isn't done again";
  EXPECT_EQ(Films::OnScreen(), "25");
}

// It is for one person alone, whose program ends in its middle. Nobody else would show it to the next one.
TEST(FilmsTakenOver, GoOnForWhoComesBack) {
  OwnSpace space{TP()};
  space.service.AddPerson("dora");
  CutsceneBlock film = Films::Film();
  // Long enough to be still running after one device has been ended and another one started.
  film.length = 200;
  space.Save(Films::Level(film));
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return QueltCutscene::Get("25"); }));
  const std::string name = QueltCutscene::Get("25")->block().name;
  // Asks the device again and again which film it shows, as it may take a while to start or to
  // join.
  const auto sees = [&](OtherDevice& device) {
    return space.Until([&] { return device.Ask("film", space) == name; }, 10);
  };
  OtherDevice tablet(space.service.address(), space.scene, "dora");
  ASSERT_EQ(tablet.Ask("enter", space), "there");
  const std::vector<RoomPlayer*> all = QueltCreatorNet::Everyone();
  // The audience is picked from the people in the room by nickname, so the tablet has to have
  // entered before.
  CutscenePlayer::Play("25", CutscenePlayer::People{{*std::ranges::find(all, "dora", &RoomPlayer::nickname)}});
  ASSERT_TRUE(sees(tablet));
  tablet.Kill();
  // The same person on another device. No other device shows this film, so the phone can learn of
  // it only from what the room has kept.
  OtherDevice phone(space.service.address(), space.scene, "dora");
  ASSERT_EQ(phone.Ask("enter", space), "there");
  EXPECT_TRUE(sees(phone));
  // The film was never meant for this device, and taking part in handing it over must not put it
  // on its screen.
  EXPECT_EQ(Films::OnScreen(), "");
}

// The other device has started the script that waits for the film. Once it stays, once it dies in the middle.
TEST(FilmsTakenOver, AreFollowedByTheRestOfTheScriptOnce) {
  OwnSpace space{TP()};
  space.Save(Films::Level(Films::Film()));
  // A click on element "12" shows the film to all, waits until it is over and then counts up
  // "ends". The counter therefore tells whether the rest of the script ran, and how often.
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"ends"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
              {Block("present_cutscene", {{"cutscene", "25"}, {"audience", "All users connected"}, {"wait", "Wait"}}),
               CountUp("ends")})}));
  ASSERT_TRUE(space.Enter());
  OtherDevice other(space.service.address(), space.scene);
  const auto there = [&](const char* command) { return other.Ask(command, space); };
  ASSERT_EQ(there("enter"), "there");
  there("play");
  const auto ends = [] { return SpaceScripts::Count("ends"); };
  // The counter has to exist at 0 before the first click, as it is compared with the number of
  // rounds.
  ASSERT_TRUE(space.Until([&] { return ends() == 0; }));
  for (int times = 1; times <= 2; ++times) {
    // Its script may not listen yet.
    ASSERT_TRUE(space.Until([&] {
      there("click 12");
      return Films::OnScreen() == "25";
    }));
    // In the first round the other device stays and finishes its script itself. In the second it
    // dies during the film, and this device has to carry out the rest in its place.
    if (times == 2) other.Kill();
    ASSERT_TRUE(space.Until([] { return Films::OnScreen().empty(); }));
    EXPECT_TRUE(space.Until([&] { return ends() == times; }, 10)) << times;
    // Gives a second count the time to arrive: if both devices ran the rest of the script, the
    // number would go beyond the rounds.
    space.Until([] { return false; }, 1);
    EXPECT_EQ(ends(), times);
  }
}

// Two pages greet whoever comes, each with a film. The device that shows the first dies before the second.
TEST(FilmsTakenOver, GreetWhoComesThoughTheyStillWaitedForTheirTurn) {
  OwnSpace space{TP()};
  CutsceneBlock film = Films::Film();
  film.length = 10;
  TP level = Films::Level(film);
  // The film was the last element added, so this copies it whole. Only the ids are changed to tell
  // the two apart.
  TPTexte second = level.Textes.back();
  second.Id = second.randomNumber = "26";
  level.Textes.push_back(second);
  space.Save(level);
  for (const char* id : {"25", "26"}) {
    // Each film has its own script, which shows it to whoever joins and doesn't wait for its end.
    // Both start at the same event, so one film has to wait for its turn.
    const Blocks greets{
        Block("present_cutscene", {{"cutscene", id}, {"audience", "User who triggered event"}, {"wait", "Skip"}})};
    ASSERT_TRUE(
        SpaceScripts::Keep(space, {}, {Script("events_player_joins_leaves", {{"action", "Joins"}}, greets)}, id));
  }
  OtherDevice other(space.service.address(), space.scene);
  // Entering first makes the other device the one that runs the greeting.
  ASSERT_EQ(other.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  other.Ask("slow 300", space);  // so that it dies right between two frames
  // Leaving the editing mode starts the space, and with it the scripts that greet this person.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_TRUE(space.Until([] { return !Films::OnScreen().empty(); }));
  const std::string first = Films::OnScreen();
  other.Kill();
  // The second film was only waiting when its device died, so its turn has to be kept somewhere
  // that outlives that device. Seeing the first film again wouldn't count.
  EXPECT_TRUE(space.Until([&] { return !Films::OnScreen().empty() && Films::OnScreen() != first; }));
}

// ---- in a headset

struct Cinema : OrderedHeadset {
  Stage stage{StartQuelt};
  struct Holder final : Object {};
  Own<Holder> film = Make<Holder>(), card = Make<Holder>();
  // The device has to be known before the session is set up. The short run afterwards gives the
  // rig time to appear, which Eyes() dereferences without asking.
  Cinema() {
    Scenes::Kept().Add("Device").Add<DeviceManager>();
    Headset::SetDevice(&headset);
    QueltXRSession::Ensure();
    stage.Run(0.3);
  }
  Camera& Eyes() { return *QueltXRRig::Current->Head(); }
  // Puts the head in place at once and then lets time pass at 60 frames to the second, so 3 s are
  // 180 frames. The cinema is ticked by hand after each frame, so that it sees the pose of that
  // very frame.
  void Look(float right, Vector3 from, double seconds) {
    headset.now.head.position = from;
    headset.now.head.rotation = Quaternion::Around(Up, right);
    for (int frames = static_cast<int>(seconds * 60); frames > 0; --frames) {
      stage.Frame();
      HeadsetCinema::Tick();
    }
  }
  // How far the screen has turned since start_ was noted, wrapped so that passing a full turn
  // doesn't matter. A test has to set start_ after entering, or it measures from 0.
  float Heading() { return WrapDegrees(HeadsetCinema::Rotation().ToEuler().y - start_); }
  float start_ = 0;
};

struct CinemaTest : testing::Test, Cinema {};

TEST_F(CinemaTest, DarkensTheRoomAndGivesItBack) {
  const uint32_t layers = Eyes().layers;
  const Camera::Clear clear = Eyes().clear;
  // Without the second argument the request is turned down while the panel is out. With true it is
  // granted all the same.
  HeadsetCinema::Enter(card.Get());
  EXPECT_FALSE(HeadsetCinema::On()) << "the wearer has the panel out";
  HeadsetCinema::Enter(film.Get(), true);
  ASSERT_TRUE(HeadsetCinema::On());
  // The wearer's camera sees nothing but the cinema's layer. What it saw before is kept and can
  // still be asked for through RoomMask and RoomClear, for whatever has to draw the room
  // meanwhile.
  EXPECT_EQ(Eyes().layers, 1u << HeadsetCinema::Layer);
  EXPECT_EQ(HeadsetCinema::RoomMask(Eyes()), layers & ~(1u << HeadsetCinema::Layer));
  EXPECT_EQ(HeadsetCinema::RoomClear(Eyes()), clear);
  HeadsetCinema::Surround({1, 0, 0, 1});
  EXPECT_EQ(Eyes().background, (Color{1, 0, 0, 1}));
  // Only the owner who entered can leave. The card was turned down before, so its leaving must not
  // end the film's cinema.
  HeadsetCinema::Leave(card.Get());
  EXPECT_TRUE(HeadsetCinema::On());
  // The owner is destroyed without leaving. The next tick has to notice that and give the room
  // back, or the wearer would be left in the dark.
  film = nullptr;  // whoever ends lets go
  stage.Frame();
  HeadsetCinema::Tick();
  EXPECT_FALSE(HeadsetCinema::On());
  EXPECT_EQ(Eyes().layers, layers);
  // The red from before must not carry over: each new cinema starts in black.
  HeadsetCinema::Enter(card.Get(), true);
  EXPECT_EQ(Eyes().background, (Color{0, 0, 0, 1}));
}

TEST_F(CinemaTest, ItsScreenStaysUntilOneHasTurnedAwayOrGone) {
  constexpr Vector3 Seat{0, 1.6f, 0};
  Look(0, Seat, 0.2);
  HeadsetCinema::Enter(film.Get());
  // Noted right after entering, so that all headings below are measured from where the screen
  // first stood.
  start_ = HeadsetCinema::Rotation().ToEuler().y;
  const Vector3 screen = HeadsetCinema::Position();
  EXPECT_NEAR(Distance(screen, Eyes().node().position()), HeadsetCinema::Away, 0.01f);
  Look(60, Seat, 3);
  EXPECT_NEAR(Heading(), 0, 0.1f) << "one may look around";
  // Beyond the angle at which the screen follows, but only for 0.7 s. Looking back in time has to
  // cancel the turn.
  Look(80, Seat, 0.7);
  Look(0, Seat, 0.5);
  EXPECT_NEAR(Heading(), 0, 0.1f);
  // Held for 4 s, the same angle does count, and the screen comes round to within 6 degrees of
  // where the wearer looks.
  Look(80, Seat, 4);
  EXPECT_NEAR(Heading(), 80, 6);
  const Vector3 turned = HeadsetCinema::Position();
  // Both steps are measured from the seat and not from each other. At 0.7 m the screen stays where
  // it is, while at 0.95 m the wearer has left the place and the screen moves along by about the
  // same distance.
  Look(80, Seat + Vector3{0.7f, 0, 0}, 0.3);
  EXPECT_LT(Distance(HeadsetCinema::Position(), turned), 0.1f);
  Look(80, Seat + Vector3{0.95f, 0, 0}, 0.3);
  EXPECT_NEAR(Distance(HeadsetCinema::Position(), turned), 0.95f, 0.2f);
}

}  // namespace
