// Cards, lines, fades, music and calls: who sees and hears them, for how long, and what comes in between.
#include "app/activity/present/CallCard.h"
#include "app/activity/present/PresentMusic.h"
#include "app/activity/present/QueltCalls.h"
#include "app/activity/roles/EndMoment.h"
#include "app/activity/stage/PresentStage.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/sound/QueltSubtitles.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Plays cards, subtitles, fades, music and calls and checks what the player sees and hears of
// them. The first fixture drives the one PresentStage directly. The later ones stand in a room and
// go through QueltPresent, while guests take part as further clients and messages travel as events
// of code 71, with a kind first and JSON text second. Tests let time pass with stage.Run or wait
// with Until, and CatchUp lets a message arrive before its effect is checked. Ids such as "timed",
// "click", "l1" and "song" come from the level that Open furnishes, so tests that use them call it
// first.
constexpr Color Black{0, 0, 0, 1}, White{1, 1, 1, 1};

// A hyphen begins no new word, so "Harbour-Master of Port" gives H and P, with "of" skipped. "Al"
// gives one letter, not its first two. Capitals work beyond plain ASCII, and a name of blanks
// still gets a sign to show.
TEST(CallCard, InitialsLeaveOutSmallWords) {
  for (const auto& [name, letters] : {std::pair{"Harbour-Master of Port", "HP"},
                                      {"J. R.", "JR"},
                                      {"Al", "A"},
                                      {"élodie", "É"},
                                      {"  ", "?"},
                                      {"V.", "V"}})
    EXPECT_EQ(CallCard::Letters(name), std::string(letters)) << name;
}

// ---- on one device

struct PresentStageTest : testing::Test {
  // Members are built in the order they are declared, so the stage has started before
  // PresentStage::Get is called. Keep them in this order.
  Stage stage{StartQuelt};
  PresentStage& on = PresentStage::Get();
  CardDef card;
  PresentStageTest() { card.title.Set("en", "Tonight"); }
  float Alpha() { return stage.Find("QueltPresentUI/Card").Get<Group>()->alpha(); }
  // This asks for more than an invisible card: the screen must be given back and the whole canvas
  // switched off.
  bool Clear() { return !PresentStage::HasScreen() && !stage.Find("QueltPresentUI").Get<Canvas>()->enabled(); }
};

TEST_F(PresentStageTest, ACardHasTheScreenForItsTime) {
  // The card asks for 0.2 seconds, yet at 0.6 it still stands there in full. By 1.2 it has to be
  // gone, with its canvas, so short times are stretched, but not by much.
  on.ShowCard(card, 0.2f);
  stage.Run(0.6);
  EXPECT_TRUE(PresentStage::HasScreen()) << "nobody reads that fast";
  EXPECT_EQ(Alpha(), 1);
  stage.Run(0.6);
  EXPECT_TRUE(Clear());
  card.style = CardDef::Lower;
  on.ShowCard(card, 3);
  stage.Run(0.6);
  EXPECT_FALSE(PresentStage::HasScreen()) << "one sees the room around it";
  EXPECT_EQ(Alpha(), 1);
}

TEST_F(PresentStageTest, ItsTimeStandsStillWhileADialogHoldsThePlayer) {
  // One of its two seconds passes before the dialog opens. The three seconds behind the dialog
  // don't count. After it, 0.6 more make 1.6, so the card is back, and a further second makes 2.6,
  // so it is gone.
  on.ShowCard(card, 2);
  stage.Run(1);
  {
    const Own<CreatorModal> dialog = CreatorUI::MakeModal("Dialog", "common.close", 400);
    dialog->Show(true);
    stage.Run(3);
    EXPECT_EQ(Alpha(), 0);
  }
  stage.Run(0.6);
  EXPECT_EQ(Alpha(), 1);
  EXPECT_TRUE(PresentStage::HasScreen());
  stage.Run(1);
  EXPECT_TRUE(Clear());
  // A standing notice is no dialog: it neither hides the card nor holds up its time.
  Quelt::UI::QueltStandingNotice::Raise("muted", U'm', "Muted");
  on.ShowCard(card, 2);
  stage.Run(0.6);
  EXPECT_EQ(Alpha(), 1) << "who is muted sees cards too";
}

TEST_F(PresentStageTest, AClickLetsItGoOnceItWasSeen) {
  int clicked = 0;
  // With zero seconds and the flag set, no time ends the card: it outlasts thirty seconds. A press
  // after 0.3 seconds doesn't count yet, and of two presses in a row the callback hears one.
  on.ShowCard(card, 0, true, Action<>([&] { ++clicked; }));
  stage.Run(0.3);
  stage.Press(Key::Space);
  EXPECT_EQ(clicked, 0) << "that was the click before";
  stage.Run(30);
  EXPECT_EQ(clicked, 0);
  stage.Press(Key::Space);
  stage.Press(Key::Space);
  EXPECT_EQ(clicked, 1);
  stage.Run(0.6);
  EXPECT_TRUE(Clear());
}

TEST_F(PresentStageTest, WhatIsSaidInAFilmLiesInItsBar) {
  const Quiet film(Quelt::UI::ScreenPlaces::AllOfPlay);
  on.Letterbox(true);
  stage.Run(1);
  const auto box = [&](const char* name) -> const Box& { return *stage.Find(name).Get<Box>(); };
  const std::string all = "True sizes or true distances? You can't have both. What you choose stands in the garden.";
  for (const auto size : {Quelt::UI::QueltUiScale::Size::Normal, Quelt::UI::QueltUiScale::Size::Larger}) {
    Quelt::UI::QueltUiScale::Set(size);
    stage.Run(0.5);
    on.Subtitle("Vera", White, all, 6);
    std::string read;
    // Eleven looks of half a second make 5.5 of the line's six seconds, so the last look still
    // finds words there.
    for (int i = 0; i < 11; ++i) {
      stage.Run(0.5);
      constexpr float Rim = 10;  // of its plate, which isn't seen there
      const Box& said = box("QueltPresentUI/Subtitle");
      // Position plus height is the upper edge of the words. It may rise above the bar by no more
      // than the rim of the plate.
      EXPECT_LT(said.anchoredPosition().y + said.height(), box("QueltPresentUI/BarBottom").height() + Rim);
      const std::string& page = stage.Find("QueltPresentUI/Subtitle/Words").Get<Label>()->text();
      // The text comes in pages, and one page is met at several looks. It is added only if what
      // was read so far doesn't end with it, so the pages joined by blanks must give the whole
      // text once.
      if (!read.ends_with(page)) read += (read.empty() ? "" : " ") + page;
    }
    EXPECT_EQ(read, all);
  }
}

TEST_F(PresentStageTest, WhoSeesHowItEndedReadsNothingFromBefore) {
  const Quiet large(Quelt::UI::ScreenPlaces::AllOfPlay);
  const Own<CreatorModal> window = CreatorUI::MakeModal("Window", "common.close", 400);
  window->Show(true);
  // Twenty seconds outlast the three that this test runs, so the words can come back once the
  // window is closed.
  on.Subtitle("Ada", White, "Who switches on the sky?", 20);
  const auto isRead = [&] { return stage.Find("QueltPresentUI/Subtitle").Get<Group>()->alpha() > 0; };
  stage.Run(1);
  EXPECT_TRUE(isRead());
  EndMoment::On(*window, EndMoment::Title::Speaks);
  stage.Run(1);
  EXPECT_FALSE(isRead());
  window->Show(false);
  stage.Run(1);
  EXPECT_TRUE(isRead()) << "it is still being said";
}

TEST_F(PresentStageTest, AfterAFilmNothingElseShowsUntilItsBarsAreAway) {
  on.Letterbox(true);
  stage.Run(1);
  EXPECT_FALSE(Quiet::Now()) << "the film itself has the screen";
  // The bars take a while to leave. During it Quiet holds other things back: it does so after 0.2
  // seconds, and no longer after 0.7.
  on.Letterbox(false);
  stage.Run(0.2);
  EXPECT_TRUE(Quiet::Now());
  stage.Run(0.5);
  EXPECT_FALSE(Quiet::Now());
}

TEST_F(PresentStageTest, FadesCoverAndClear) {
  // With false the fade runs from the colour to the clear view: the cover jumps to 1 and sinks
  // over two seconds, so after one second it is at a half.
  on.Fade(Black, 2, false);
  EXPECT_EQ(on.Current(), 1) << "from the colour: it is there at once";
  stage.Run(1);
  EXPECT_NEAR(on.Current(), 0.5f, 0.02f);
  // Asked for 0.1 seconds, this fade isn't through after 0.2 but is after 0.4. Very short fades
  // are slowed down.
  on.Fade(Black, 0.1f, true);
  stage.Run(0.2);
  EXPECT_FALSE(on.Faded());
  stage.Run(0.2);
  EXPECT_TRUE(on.Faded());
  on.FadeNow(White, 0);
  on.Fade(White, 0.3f, true);
  stage.Run(0.4);
  EXPECT_TRUE(on.Faded());
  // The same steps as just before, with another outcome: a second white fade so soon after the
  // first doesn't cover the screen.
  on.FadeNow(White, 0);
  on.Fade(White, 0.3f, true);
  stage.Run(0.4);
  EXPECT_FALSE(on.Faded()) << "flashes of white are dangerous to some";
}

// ---- in a room

struct PresentTest : ElementsTest {
  // The pieces lie as JSON in the properties of the level's first text. Waiting for the scene
  // alone isn't enough, so it also waits until the card "timed" can be read. A failed ASSERT in
  // here leaves only this helper, and the test itself would run on.
  void Open() {
    TP level = Level();
    level.Textes[0].properties = R"({"presentation":{
      "cards":[{"id":"timed","title":"Hello","seconds":3.5},{"id":"click","title":"Read","untilClicked":true}],
      "lines":[{"id":"l1","text":"One, two, three."}],
      "tracks":[{"id":"song","name":"Song","url":"https://example.org/song.wav"},{"id":"none","name":"None"}]}})";
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltPresent::Pieces().Card("timed"); }));
  }
  static bool Shows() { return PresentStage::Exists() && PresentStage::HasScreen(); }
  static bool HasSubtitle() {
    const Node* card = Scenes::Find("Narration");
    return card && card->shown();
  }
  // Returns the content of the first message of that kind the guest has heard, or nothing if there
  // was none. If a kind was sent twice, the earlier one is found.
  static std::optional<Json> Heard(const Guest& by, std::string_view kind) {
    for (const RoomEvent& event : by.heard) {
      const RoomList* list = event.code == 71 ? event.content.As<RoomList>() : nullptr;
      if (list && (*list)[0].Or<std::string>("") == kind) return ReadJson((*list)[1].Or<std::string>("")).OrDefault();
    }
    return {};
  }
};

TEST_F(PresentTest, WhatComesTooLateIsLeftOut) {
  Open();
  const auto sent = [](double secondsAgo) { return QueltPresent::Now() - static_cast<uint32_t>(secondsAgo * 1000); };
  struct Case {
    const char* card;
    double ago;
    bool shown;
  };
  // "timed" lasts 3.5 seconds: sent five seconds ago it is over, sent one second ago it has 2.5
  // left. "click" has no end of its own, so its age doesn't matter. "gone" is no card of this
  // level.
  for (const Case& is :
       {Case{"timed", 5, false}, Case{"timed", 1, true}, Case{"click", 5, true}, Case{"gone", 0, false}}) {
    Net::Notice("present.card", Json{{"c", is.card}, {"t0", sent(is.ago)}});
    CatchUp();
    stage.Run(0.1);
    EXPECT_EQ(Shows(), is.shown) << is.card << is.ago;
    // A card notice that names no card clears the screen, so the next case begins with nothing on
    // it.
    Net::Notice("present.card", Json::object());
    CatchUp();
    stage.Run(0.5);
    EXPECT_FALSE(Shows());
  }
}

TEST_F(PresentTest, AScriptGoesOnWhenAllWhoAreHereHaveClicked) {
  Open();
  Guest &ben = Meet("ben"), &lena = Meet("lena");
  // Both guests have to be known here before the card goes out, as the script waits for those who
  // are in the room.
  ASSERT_TRUE(Until([&] { return Net::Find(ben.actor()) && Net::Find(lena.actor()); }));
  const Task<> shown = QueltPresent::CardAndWait("click");
  ASSERT_TRUE(Until([&] { return Shows() && Heard(ben, "present.card"); }));
  stage.Run(0.5);
  stage.Press(Key::Enter);
  // Ben's click is sent by hand to this device. It carries the run he got with the card, which
  // tells which showing he has clicked away.
  ben.client->RaiseTo({Net::Me()->actor}, 71,
                      RoomList{"present.click", Heard(ben, "present.card")->at("run").get<std::string>()});
  CatchUp();
  stage.Run(0.5);
  EXPECT_FALSE(shown.Done()) << "Lena reads";
  lena.client->Leave();
  EXPECT_TRUE(Until([&] { return shown.Done(); }, 10)) << "nobody waits for who has left";
}

TEST_F(PresentTest, ACardForOnePersonWaitsUntilTheirQuizIsOver) {
  Open();
  // The callback shares the flag instead of pointing to a local variable, as it may still be asked
  // after this function has returned.
  const auto quiz = std::make_shared<bool>(true);
  ScreenBusy::With->Add([quiz] { return *quiz; });
  QueltPresent::Card("timed", {{Net::Me()}});
  CatchUp();
  // Its 3.5 seconds would be over by now. A card for one person begins once they are free, so it
  // still shows afterwards.
  stage.Run(5);  // longer than it lasts
  EXPECT_FALSE(Shows());
  *quiz = false;
  EXPECT_TRUE(Until([] { return Shows(); }));
}

TEST_F(PresentTest, ACardWaitsOnlyAMomentForAProgramThatDied) {
  Open();
  Guest& ben = Come("ben");
  const Task<> shown = QueltPresent::CardAndWait("click");
  ASSERT_TRUE(Until([] { return Shows(); }));
  stage.Run(0.5);
  stage.Press(Key::Enter);
  ben.patience = 1000;  // he doesn't come back meanwhile
  // A lost connection is not the same as leaving. Ben is given no click and doesn't come back, yet
  // the script has to go on within eight seconds.
  ben.client->Disconnect(Cause::ClientTimeout);
  EXPECT_TRUE(Until([&] { return shown.Done(); }, 8));
}

TEST_F(PresentTest, AStoppedScriptLeavesNobodyInTheDark) {
  Open();
  {
    TestPage page;
    page.context->pageId = "page";
    PageExecutionRegistry::Register("page", page.context);
    // The colour is written with blanks and mixed capitals and must still be found. The wait of a
    // hundred seconds keeps the script from reaching its own fade-in, so the view that clears
    // below comes from stopping the page.
    page.Run(
        {AtStart({Block("present_fade", {{"colour", " DARK blue "}, {"audience", "All users connected"}, {"s", 0.1}}),
                  Block("control_wait_seconds", {{"seconds", 100}}), Block("present_fade_in", {{"audience", ""}})})});
    ASSERT_TRUE(Until([] { return PresentStage::Exists() && PresentStage::Get().Faded(); }));
    EXPECT_EQ(stage.Find("QueltPresentUI/Fade").Get<Image>()->color(), Color::Hex(0x1E3A5F));
    PageExecutionRegistry::StopPage("page");
  }
  stage.Run(0.5);
  EXPECT_EQ(PresentStage::Get().Current(), 0);
}

// Ben's device decides, and runs the script.
TEST_F(PresentTest, ADeviceThatDiesLeavesNobodyInTheDark) {
  // Ben has to be in the room before this device enters, or this device would be the one that
  // decides.
  Guest& ben = Come("ben");
  Enter();
  ASSERT_TRUE(Until([&] { return Net::Find(ben.actor()) && !Net::Decides(); }));
  ben.client->RaiseTo({Net::Me()->actor}, 71,
                      RoomList{"present.fade", WriteJson({{"c", "#000000"}, {"s", 0.3}, {"page", "page"}})});
  ASSERT_TRUE(Until([] { return PresentStage::Exists() && PresentStage::Get().Faded(); }));
  ben.client->Leave();
  EXPECT_TRUE(Until([] { return PresentStage::Get().Current() == 0; }, 10));
}

TEST_F(PresentTest, ACardThatNobodyWaitsForAnyMoreTakesNoOtherAway) {
  Open();
  Come("ben");
  const Task<> shown = QueltPresent::CardAndWait("click");
  ASSERT_TRUE(Until([] { return Shows(); }));
  stage.Run(0.5);
  stage.Press(Key::Enter);
  // The newer card goes straight onto this stage while the script still waits for the older one.
  // When that wait ends, the older card is cleared away, and this must not take the newer one with
  // it. Sixty seconds keep it from running out by itself.
  PresentStage::Get().ShowCard(*QueltPresent::Pieces().Card("timed"), 60);
  ASSERT_TRUE(Until([&] { return shown.Done(); })) << "Ben never clicks";
  CatchUp();
  stage.Run(1);
  EXPECT_TRUE(Shows());
}

// ---- what is told

TEST_F(PresentTest, SubtitlesAreThereForWhoWantsThem) {
  Open();
  struct Case {
    const char* subtitles;
    bool wanted, forced, shown;
  };
  // Shown follows the player's wish, Always goes against a no, and Hidden goes against a yes.
  // Being forced brings up even a hidden one.
  for (const Case& is :
       {Case{NarrationLine::Shown, true, false, true}, Case{NarrationLine::Shown, false, false, false},
        Case{NarrationLine::Always, false, false, true}, Case{NarrationLine::Hidden, true, false, false},
        Case{NarrationLine::Hidden, false, true, true}}) {
    Quelt::UI::QueltSubtitles::Set(is.wanted);
    NarrationLine line = *QueltPresent::Pieces().Line("l1");
    line.subtitles = is.subtitles;
    QueltPresent::SayHere(line, is.forced).Forget();
    stage.Run(0.2);
    EXPECT_EQ(HasSubtitle(), is.shown) << is.subtitles << is.wanted << is.forced;
    QueltPresent::Hush();
    stage.Run(0.1);
    EXPECT_FALSE(HasSubtitle());
  }
}

TEST_F(PresentTest, ALineThatWaitsIsToldLaterUnlessAFilmHasGoneOnFromThere) {
  Open();
  Quelt::UI::QueltSubtitles::Set(true);
  const auto window = std::make_shared<bool>(), film = std::make_shared<bool>();
  Quelt::UI::ScreenPlaces::WindowOpen->Add([window] { return *window; });
  Quelt::UI::ScreenNews::FilmPlays->Add([film] { return *film; });
  // The open window holds the line back both times. In the first round it is told once the window
  // closes. In the second a film has played meanwhile, and the line is dropped.
  for (const bool goesOn : {false, true}) {
    *window = true;
    QueltPresent::Narrate("l1");
    CatchUp();
    stage.Run(0.5);
    EXPECT_FALSE(HasSubtitle());
    *film = goesOn;
    stage.Run(0.5);
    *window = *film = false;
    stage.Run(0.5);
    EXPECT_EQ(HasSubtitle(), !goesOn);
    QueltPresent::Hush();
    stage.Run(0.1);
  }
}

TEST_F(PresentTest, ALineLastsAsLongAsItsRecording) {
  const auto length = [](const char* json) {
    return QueltPresent::LengthOf(Record::Read<NarrationLine>(std::string_view(json)).OrDefault());
  };
  // The written seconds count if there is a recording, here 3.5. Without one, the length comes
  // from the words, which gives 1.5 for "Hm". If there is only French, its text, sound and seconds
  // are used together.
  EXPECT_EQ(length(R"({"text":{"en":"Hm"},"sound":{"en":"https://a/b"},"seconds":{"en":3.5}})"), 3.5f);
  EXPECT_EQ(length(R"({"text":{"en":"Hm"},"seconds":{"en":3.5}})"), 1.5f) << "without a voice one reads it";
  EXPECT_EQ(length(R"({"text":{"fr":"Hm"},"sound":{"fr":"https://a/b"},"seconds":{"fr":4}})"), 4) << "the same words";
}

// ---- music

struct MusicTest : PresentTest {
  static constexpr double Seconds = 60;
  // Keeps a made-up clip under the address of the song, so nothing has to be fetched: sixty
  // seconds at 1000 samples each make 60,000 samples of the same value.
  void Open() {
    PresentTest::Open();
    const auto data =
        std::make_shared<SoundData>(SoundData{1, 1000, std::vector<float>(static_cast<size_t>(Seconds * 1000), 0.5f)});
    QueltVoices::Keep("https://example.org/song.wav", Make<SoundClip>("song", *data), "");
  }
  // Music has two sources. One that plays but has been faded to nothing doesn't count, so this
  // finds the one that can be heard, or null.
  SoundSource* Playing() {
    for (const char* name : {"MusicA", "MusicB"}) {
      auto* bus = stage.Find(name).Get<Quelt::UI::QueltAudioSourceBus>();
      auto* source = bus->node().Get<SoundSource>();
      if (source->playing() && bus->authoredVolume > 0.001f) return source;
    }
    return nullptr;
  }
  float Loudness() { return Playing() ? Playing()->node().Get<Quelt::UI::QueltAudioSourceBus>()->authoredVolume : 0; }
};

TEST_F(MusicTest, WhoComesLateHearsItWhereItIs) {
  Open();
  const auto began = [](double ago) { return QueltPresent::Now() - static_cast<uint32_t>(ago * 1000); };
  // The song has sixty seconds and begins again by itself, so seventy seconds after its start it
  // is at ten. Without the loop, 71 seconds after its start it is over.
  MusicState state{.track = "song", .url = "https://example.org/song.wav", .startedAt = began(70), .fade = 0.1f};
  Net::SetRoomInfo(MusicState::Key, Record::Write(state));
  ASSERT_TRUE(Until([&] { return Playing() != nullptr; }));
  EXPECT_NEAR(Playing()->time(), 10, 1);
  state.startedAt = began(71);
  state.loop = false;
  Net::SetRoomInfo(MusicState::Key, Record::Write(state));
  EXPECT_TRUE(Until([&] { return !Playing(); })) << "it is over";
}

TEST_F(MusicTest, CuesChangeWhatTheRoomHears) {
  Open();
  const auto cue = [&](const char* action, const char* track = "") {
    QueltPresent::Music({.action = action, .track = track, .fade = 0.1f, .volume = 0.8f});
    CatchUp();
    stage.Run(0.5);
  };
  cue(MusicCue::Lower);
  EXPECT_EQ(Net::RoomInfo(MusicState::Key), "") << "nothing plays";
  cue(MusicCue::Play, "none");
  EXPECT_EQ(QueltPresent::MusicNow(), "") << "it has no file";
  cue(MusicCue::Play, "song");
  ASSERT_TRUE(Until([&] { return Playing() != nullptr; }));
  stage.Run(0.5);
  EXPECT_NEAR(Loudness(), 0.8f, 0.01f);
  SoundSource* source = Playing();
  cue(MusicCue::Lower);
  // Lowered music has three tenths of its volume: 0.8 becomes 0.24. While somebody speaks it is
  // 0.35 of it, so 0.28 below.
  EXPECT_NEAR(Loudness(), 0.24f, 0.01f);
  cue(MusicCue::Restore);
  // Restoring has to turn up the same source. A different one would mean that the song was started
  // afresh.
  EXPECT_EQ(Playing(), source) << "it goes on";
  QueltPresent::Duck(1);
  stage.Run(0.5);
  EXPECT_NEAR(Loudness(), 0.28f, 0.01f) << "somebody speaks";
  stage.Run(2);
  EXPECT_NEAR(Loudness(), 0.8f, 0.01f);
  cue(MusicCue::Stop);
  EXPECT_FALSE(Playing());
}

// ---- what makers write

TEST_F(PresentTest, WhatIsTypedWaitsForItsPlaceInTheScene) {
  Enter();
  const auto add = [](const char* id) {
    QueltPresent::Change([&](PresentBlock& pieces) { pieces.cards.push_back({.id = id}); });
  };
  // Without a scene, changes gather in what Editing returns, while Pieces stays without them. This
  // card is taken out again before there is a place for it, so three cards arrive in the end, not
  // four.
  add("gone");  // there is no scene yet
  QueltPresent::Change([](PresentBlock& pieces) { pieces.cards.clear(); });
  stage.Run(6);
  add("first");
  stage.Run(0.1);
  EXPECT_TRUE(QueltPresent::Editing().Card("first"));
  EXPECT_FALSE(QueltPresent::Pieces().Card("first"));
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  add("second");
  add("third");
  ASSERT_TRUE(Until([] { return QueltPresent::Pieces().cards.size() == 3; }));
  // Changes made one after another end up in one record. A second record would split the pieces of
  // the space.
  EXPECT_EQ(QueltRecords::All(PresentBlock::Block).size(), 1);
}

// ---- calls

TEST_F(PresentTest, ACallRingsUntilItIsAnsweredAndHangsUpByItself) {
  Open();
  const Task<> first = QueltCalls::Call("Ada", {}, {}, true);
  ASSERT_TRUE(Until([&] { return stage.Has("QueltCall"); }));
  // "gone" is no line of this level. The call has to skip it and still say "One, two, three."
  const Task<> second = QueltCalls::Call("", {"l1", "gone"}, {}, true);
  ASSERT_TRUE(Until([&] { return first.Done(); })) << "the newer call takes its place";
  ASSERT_TRUE(Until([&] { return stage.Has("Answer"); }));
  // A call that a script waits for keeps ringing for the whole minute. The one at the end of this
  // test, which nobody waits for, is gone after the same time.
  stage.Run(60);
  EXPECT_FALSE(second.Done());
  stage.Click("Answer");
  stage.Run(1);
  const std::vector<Label*> labels = stage.Find("QueltCall").AllBelow<Label>(false);
  EXPECT_TRUE(std::ranges::count(labels, "One, two, three.", &Label::text));
  EXPECT_LT(stage.Find("QueltCall/Card").Get<Box>()->Corners()[2].y, Screen::Size().y / 2) << "it hides the way on";
  stage.Run(8);
  EXPECT_TRUE(second.Done());
  EXPECT_FALSE(stage.Has("QueltCall"));

  QueltCalls::Call("Ada", {"l1"}, {}, false).Forget();
  ASSERT_TRUE(Until([&] { return stage.Has("QueltCall"); }));
  stage.Run(60);
  EXPECT_FALSE(stage.Has("QueltCall")) << "no script waits for it, so the story has gone on";
}

TEST_F(PresentTest, AStoryWaitsForNobodyWhoDoesNotPickUpOrHasLeft) {
  Open();
  Guest& ben = Come("ben");
  // One call goes to everybody and one to Ben alone. He hears them but doesn't answer, so both
  // stay open until he has left.
  const Task<> everybody = QueltCalls::Call("Ada", {"l1"}, {}, true),
               his = QueltCalls::Call("Ada", {}, {{Net::Find(ben.actor())}}, true);
  ASSERT_TRUE(Until([&] { return stage.Has("QueltCall") && Heard(ben, "present.call"); }));
  stage.Run(3);
  EXPECT_FALSE(everybody.Done());
  EXPECT_FALSE(his.Done());
  ben.client->Leave();
  EXPECT_TRUE(Until([&] { return his.Done() && everybody.Done(); }, 15));
}

}  // namespace
