// Lines drop in every classroom. What somebody does meanwhile counts once, and for those whom it is meant for.
#include "app/activity/controls/QueltControl.h"
#include "app/activity/gates/QueltGates.h"
#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/activity/zones/QueltZone.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/EndedSession.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/QueltElementProps.h"
#include "tests/support/Patience.h"
#include "tests/support/app/ChosenBlocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Plays a room of three: Lena's program runs in this process on `space`, while Ben's and Mia's are
// other devices that take requests in words and answer with strings. A test keeps its scripts in
// the space, lets the three meet, does something while a line is bad, and then compares what the
// devices say. Scripts are kept before Meet, since that starts play and looks at the counter
// "rings". One test does without Meet, because there her own device has to be the one that
// decides. Where two people change the same thing, the later change has to win, so the order of
// the steps within a test matters.
constexpr const char* Bell = "12";
// The audience the script blocks below are given for the player who set them off. It is a value
// that is compared as text, so its wording has to stay as the blocks know it.
constexpr const char* Me = "User who triggered event";

// Lena, whose line breaks, plays in a room with Ben, whose program decides, and Mia.
struct WithoutALine : testing::Test {
  // Level is static because it runs here, in a member initialiser, before the rest of the fixture
  // exists.
  OwnSpace space{Level()};
  // Empty until a test needs them, since the account is chosen only then. They are declared after
  // `space` and so are destroyed before it, whose service they are connected to.
  std::optional<OtherDevice> ben, mia;

  // Each thing the tests refer to has a fixed id here: 21 is a gate, 22 has tasks, 31 and 32 are
  // controls, 41 and 42 zones, 51 a screen. The things 12 and 13 come with the level from
  // ElementsTest.
  static TP Level() {
    TP level = ElementsTest::Level();
    // A right answer in a quiz is worth 10 to the player's "points" and 3 to "all", which the
    // whole room shares. The totals expected further down rest on these two numbers.
    level.Textes[0].properties = R"({"players":{"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"host"},
        "scoring":{"onlyRules":true,"scores":[{"id":"points"},{"id":"all","scope":"room"}],"rules":[
          {"when":"quiz.right","score":"points","amount":10},{"when":"quiz.right","score":"all","amount":3}]}}})";
    // The first text serves as the pattern. It is copied before push_back, so it doesn't matter
    // that the vector may move its elements; the id and the properties are then replaced, so
    // nothing of the scoring above is carried along.
    const auto add = [&](const char* id, const char* properties) {
      TPTexte words = level.Textes[0];
      words.randomNumber = id;
      words.properties = properties;
      level.Textes.push_back(words);
    };
    add("21", R"({"gate":{"kind":"barrier"}})");
    add("22", R"({"objectives":{"tasks":[{"id":"ring"},{"id":"wait"}]}})");
    // Controls and zones come in pairs, so that one test can have Ben speak first about one of the
    // two and last about the other.
    for (const char* id : {"31", "32"})
      add(id, R"({"control":{"kind":"selector","states":[{"name":"Off"},{"name":"Low"},{"name":"High"}]}})");
    for (const char* id : {"41", "42"}) add(id, R"({"zone":{"name":"Hall"}})");
    add("51", R"({"screen":{"content":{"lines":[{"text":"Welcome"}]}}})");
    return level;
  }
  // Has to be called before the scripts are written, as they name the item by its id. If the
  // library doesn't answer in time the id is empty, and the test fails later, where the item is
  // looked for.
  std::string MakeItem() {
    ItemDef def;
    def.name.Set("en", "Shell");
    const auto made = QueltItems::Library().Create(def);
    return space.Until([&] { return made.Done(); }) ? made.Result().document->id : "";
  }
  // Makes a quiz with one question, whose choice "a" is the right one. Answering "a" therefore
  // sets off both scoring rules of the level.
  std::string MakeQuiz() {
    QuizDef def = QuizLibrary::Blank("Bells", QuizDef::Graded, "en");
    def.items[0].text.Set("en", "Which one?");
    // The last argument marks "This" as right; "That" is left without it.
    QuestionTypes::SetWords(def.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    const auto made = QueltQuizzes::Create(std::move(def));
    return space.Until([&] { return made.Done(); }) ? made.Result().document->id : "";
  }
  // `first`: whose account the deciding device has.
  void Meet(const char* first = "ben") {
    for (const char* name : {"ben", "mia"}) space.service.AddPerson(name);
    // The order decides who decides: Ben's device is in the room and playing before she enters,
    // and Mia comes after her. Were she to enter first, the check at the end of Meet would fail.
    for (auto [device, name] : {std::pair(&ben, first), std::pair(&mia, "mia")}) {
      device->emplace(space.service.address(), space.scene, name);
      ASSERT_EQ((*device)->Ask("enter", space), "there");
      (*device)->Ask("play", space);
      if (device == &ben) ASSERT_TRUE(space.Enter());
    }
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    // Three are counted even if two devices have one account, as with Meet("lena"). The counter is
    // asked for too, which is why tests without scripts of their own still keep "rings".
    ASSERT_TRUE(space.Until([] { return Net::EveryoneNow().size() == 3 && SpaceScripts::Count("rings") == 0; }));
    ASSERT_FALSE(Net::Decides());
  }
  // Whatever `deeds` does, the room hears it when she is back.
  void WhileTheLineIsDown(const std::function<void()>& deeds) {
    // The deeds start only once her program knows that it is out of the room. Otherwise the first
    // of them could still go out over the old line.
    Multiplayer::Client().line()->Break();
    ASSERT_TRUE(space.Until([] { return !Multiplayer::InRoom(); }));
    deeds();
    // Gives her program time to work through the deeds while it is out. The check after it makes
    // sure that she didn't come back in the meantime, as then the test would say nothing about a
    // broken line.
    space.stage.Run(0.3);
    ASSERT_FALSE(Multiplayer::InRoom());
    ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom(); }));
  }
  // Ben's program has told what it did, and what comes next is later by all clocks.
  void AMomentLater() {
    // The answer shows that Ben's program is through with what it was asked before. The 50
    // milliseconds that follow keep the times of two changes apart, so that "later" isn't left to
    // chance. He is asked without `space`, so her own program doesn't go on meanwhile.
    ben->Ask("online");
    usleep(50'000);
  }
  // Both halves go together, and what is silenced with true stays so until it is called with false
  // or the line is given up.
  static void Silence(bool silent) {
    Multiplayer::Client().line()->Freeze(silent);
    Multiplayer::Client().line()->Mute(silent);
  }
  // After five, one may go on elsewhere; after ten, the line is given up.
  void SilentSeconds(double seconds) {
    // Doesn't silence anything: it lets the given time pass while the space goes on running. The
    // end is worked out once, when the lambda is made, and not anew at each look.
    space.Until([end = NetLoop::Now() + seconds] { return NetLoop::Now() > end; });
  }
  // Nothing gets through, which her program finds out only after some seconds.
  void WhileTheLineIsSilent(const std::function<void()>& deeds) {
    constexpr double Sooner = 2.5;
    // Makes the wait for the drop shorter. It is set before the line falls silent, so that the
    // whole silence runs at this pace.
    Web::Pace = Sooner;
    Silence(true);
    deeds();
    // Right after the deeds she has to believe that she is still in the room. That is the
    // difference from a cut line: what she did was sent in good faith and not held back.
    EXPECT_TRUE(Multiplayer::InRoom());
    // The outcome is kept rather than asserted at once. ASSERT_TRUE would leave the method on a
    // failure, and the pace, which doesn't belong to this fixture, would stay at 2.5 for the tests
    // after this one.
    const bool dropped = space.Until([] { return !Multiplayer::InRoom(); });
    Web::Pace = 1;
    ASSERT_TRUE(dropped);
    ASSERT_TRUE(space.Until([] { return Multiplayer::InRoom(); }));
  }
  // Gives one plain function that can be printed with and also be used as a projection, as in
  // std::ranges::find(all, "mia", &NameOf).
  static std::string NameOf(const RoomPlayer* player) { return Net::NameOf(player); }
};

// Both ends know that a line was cut. A silent one seems well, but nothing gets through.
enum class Line { Cut, Silent };
// The same test runs once for each kind of bad line. Tests that need just the cut one use
// WithoutALine with TEST_F instead.
struct OnABadLine : WithoutALine, testing::WithParamInterface<Line> {
  void WhileTheLineIsBad(const std::function<void()>& deeds) {
    GetParam() == Line::Cut ? WhileTheLineIsDown(deeds) : WhileTheLineIsSilent(deeds);
  }
  // Becomes the end of the test's name, such as
  // Lines/OnABadLine.WhatScriptsMakeIsThereOnce/Silent, so a failure tells which line it was.
  static std::string Name(const testing::TestParamInfo<Line>& one) { return one.param == Line::Cut ? "Cut" : "Silent"; }
};
INSTANTIATE_TEST_SUITE_P(Lines, OnABadLine, testing::Values(Line::Cut, Line::Silent), &OnABadLine::Name);

// One click sets off a score, a team, an item, a gate, a task and a quiz while her line is bad.
// Each has to arrive, to count once, and to stay hers, although Ben's program decides and hears of
// it late.
TEST_P(OnABadLine, WhateverSheDoesCountsOnceAndForHerAlone) {
  const std::string shell = MakeItem(), quiz = MakeQuiz();
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"rings"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}},
              {CountUp("rings"), Block("score_add", {{"n", 5}, {"score", "points"}, {"audience", Me}}),
               Block("players_set_team", {{"audience", Me}, {"team", "red"}}),
               Block("items_give", {{"n", 1}, {"item", shell}, {"audience", Me}}),
               Block("zones_open_gate", {{"gate", "21"}, {"audience", Me}}),
               Block("objectives_complete", {{"action", "Complete"}, {"task", "22/ring"}, {"audience", Me}}),
               Block("quiz_start",
                     {{"quiz", quiz}, {"audience", Me}, {"pacing", "Self paced"}, {"wait", "Don't wait"}})})}));
  Meet();
  space.Move("13", {5, 1, 0});  // so that it is hers
  WhileTheLineIsBad([&] {
    space.Element(Bell).node().Need<WorldPointerListener>().Clicked();
    space.Move("13", {7, 1, 0});
  });

  // Each entry turns one deed into a number, 1 being right for her and 0 for the others. Five
  // points divided by 5 give 1, and 10 points, counted twice, would give 2. Items and quiz runs
  // would show a repeat in the same way, while team, gate and task can only be 0 or 1 and so show
  // whom they reached.
  const struct {
    const char* deed;
    std::function<int(RoomPlayer*)> count;
  } deeds[]{
      {"points", [](RoomPlayer* who) { return static_cast<int>(QueltScore::Get("points", who)) / 5; }},
      {"teams", [](RoomPlayer* who) { return QueltPlayers::TeamOf(who) == "red" ? 1 : 0; }},
      {"things", [&](RoomPlayer* who) { return QueltBag::CountOf(who, shell); }},
      {"gates", [](RoomPlayer* who) { return QueltGates::Get("21").IsOpenFor(who) ? 1 : 0; }},
      {"tasks", [](RoomPlayer* who) { return QueltObjectives::Find("22")->ProgressOf(who).IsDone("ring") ? 1 : 0; }},
      {"quizzes", [](RoomPlayer* who) {
         return static_cast<int>(
             std::ranges::count_if(QueltQuizzes::Runs(), [&](const auto& run) { return run.IsFor(who); }));
       }}};
  // First waits until every deed has arrived at all, since the exact counts below would otherwise
  // be looked at too early.
  for (const auto& [deed, count] : deeds) {
    EXPECT_TRUE(space.Until([&] { return count(Net::Me()) > 0; }, 15)) << deed;
  }
  // A second helping would come a little later than the first. Without this pause the counts could
  // be right just because it was still on its way.
  SilentSeconds(1);
  for (const auto& [deed, count] : deeds) {
    // The comparison gives true for her and false for the others, which count as 1 and 0.
    for (RoomPlayer* player : Net::Everyone())
      EXPECT_EQ(count(player), player == Net::Me()) << deed << " of " << NameOf(player);
  }
  EXPECT_EQ(SpaceScripts::Count("rings"), 1);
  for (auto* other : {&ben, &mia}) {
    EXPECT_EQ((*other)->Ask("count rings", space), "1");
    // Positions are answered as std::to_string writes a float, so 7 is expected as "7.000000".
    EXPECT_EQ((*other)->Ask("at 13", space), std::to_string(7.0f));
  }
}

// She gives a right answer, and then the session ends. She is back when the next one has begun for the others.
TEST_P(OnABadLine, WhatWasDoneBeforeTheEndCountsInTheSessionThatIsOver) {
  const std::string quiz = MakeQuiz();
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"rings"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}},
              {CountUp("rings"), Block("score_add", {{"n", 5}, {"score", "all"}, {"audience", Me}}),
               Block("quiz_start",
                     {{"quiz", quiz}, {"audience", Me}, {"pacing", "Self paced"}, {"wait", "Don't wait"}})})}));
  Meet("lena");  // at another device: only hosts end sessions
  const auto ring = [&] { space.Element(Bell).node().Need<WorldPointerListener>().Clicked(); };
  ring();
  // The first ring happens on a good line and has to be settled before it goes bad: the quiz is
  // open and the room has its first 5.
  ASSERT_TRUE(space.Until([] { return QueltQuizzes::Playing() && QueltScore::GetRoom("all") == 5; }));
  const std::string session = QueltSessions::Current();
  WhileTheLineIsBad([&] {
    // The right answer adds 10 to her points and 3 to the room's score, and the ring after it adds
    // another 5 to the room's.
    QueltQuizzes::Playing()->Answer("a");
    QueltQuizzes::Playing()->Next();
    ring();
    // Lets her program take in the answer and the ring before the session is ended, so that they
    // belong to the time before the end.
    space.stage.Frame();
    AMomentLater();
    ben->Ask("end");
    // Goes on only when Ben's device names another session. Without this she might be back before
    // the next one has begun, and the test would miss the case it is for.
    for (Patience patience(60); patience.Lasts() && ben->Ask("session") == session;) usleep(10'000);
  });
  // Compares floats exactly, which works because the scores here are small whole numbers.
  const auto has = [](float points, float all) {
    return QueltScore::Get("points") == points && QueltScore::GetRoom("all") == all;
  };
  // What is expected first is the finished session: 10 points for her, and 5 + 3 + 5 = 13 for the
  // room. Had her deeds been put into the new session instead, these totals would never show.
  EXPECT_TRUE(space.Until([&] { return has(10, 13); }, 3)) << QueltScore::Get("points") << QueltScore::GetRoom("all");
  EXPECT_TRUE(space.Until([&] { return has(0, 0); }, 15))
      << "for her too, the next one begins: " << QueltScore::Get("points") << " " << QueltScore::GetRoom("all");
  // The entries about the ended session have to leave the room's information again once everyone
  // has been served.
  EXPECT_TRUE(space.Until([] { return Net::RoomInfoStartingWith(EndedSession::Prefix).empty(); }, 10));
}

// Her line is silent as the session ends: for a moment, or until it is given up. The room hears of her last points
// late.
struct SilentAtTheEnd : WithoutALine, testing::WithParamInterface<int> {
  // As the session's record has it.
  float Recorded(const std::string& session) {
    // Asks the service anew at each call, so it can be repeated until the record has caught up. A
    // player who isn't in the record gives -1, which can't be mistaken for one who is there with 0
    // points.
    const auto read = QueltCreatorApi::Get("Sessions/get/" + session);
    space.Until([&] { return read.Done(); });
    const QueltCreatorApi::Reply reply = read.Result();
    for (const Json& player : PartOf(reply.data, "players")) {
      if (TextOf(player, "name") == "lena") return NumberOf(PartOf(player, "scores"), "points");
    }
    return -1;
  }
};

// Her click comes before the end, but the room gets it after the end. Both her own card and the
// stored record have to show the 10 points, and the new session has to begin at 0.
TEST_P(SilentAtTheEnd, HerLastPointsCountOnHerCardAndInTheRecord) {
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"rings"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}},
              {CountUp("rings"), Block("score_add", {{"n", 10}, {"score", "points"}, {"audience", Me}})})}));
  Meet("lena");
  const std::string session = QueltSessions::Current();
  // Silence is used directly and not through WhileTheLineIsSilent, since that would wait for the
  // drop, and with the short silence there is to be none.
  Silence(true);
  space.Element(Bell).node().Need<WorldPointerListener>().Clicked();
  space.stage.Frame();
  AMomentLater();
  ben->Ask("end");
  SilentSeconds(GetParam());
  float onHerCard = 0;  // what there is as her next session begins
  // Notes the score at the very moment the next session begins, as it is 0 soon after. The
  // listener is set before the line is opened again, because the news of the end may come in at
  // once.
  NewSession::Begins->Listen(Action<>([&] { onHerCard = QueltScore::Get("points"); }));
  Silence(false);
  // Both halves are needed: 10 on the card shows that the late points were counted, and 0 now
  // shows that they didn't spill over into the next session.
  EXPECT_TRUE(space.Until([&] { return onHerCard == 10 && QueltScore::Get("points") == 0; }, 25)) << onHerCard;
  EXPECT_TRUE(space.Until([&] { return Recorded(session) == 10; }, 5)) << Recorded(session);
}
// Three seconds stay below the limits named at SilentSeconds, so the same line goes on. Eleven are
// beyond the ten after which it is given up, so she has to come in anew.
INSTANTIATE_TEST_SUITE_P(Seconds, SilentAtTheEnd, testing::Values(3, 11));

// She goes on with her phone.
TEST_P(OnABadLine, WhoGoesOnAtAnotherDeviceKeepsWhatTheyCarry) {
  const std::string shell = MakeItem();
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"},
                                 {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", Bell}},
                                         {Block("control_create_clone", {{"target", "22"}}), CountUp("rings")})}));
  Meet();
  space.Element(Bell).node().Need<WorldPointerListener>().Clicked();
  // Mia is asked because the copy has to be known in the room, and not just on the device that is
  // about to vanish.
  ASSERT_TRUE(space.Until([&] { return mia->Ask("copies", space) == "1"; }));
  // The pieces join to {"item":{"type":"<id>"}}, which turns thing 13 into the item. It has to be
  // found with its definition before it can be taken.
  space.Element("13").SetElementBlob(R"({"item":{"type":")" + shell + "\"}}");
  ASSERT_TRUE(space.Until([] { return QueltItem::Find("13") && QueltItem::Find("13")->Def(); }));
  QueltItemRoom::Take(*QueltItem::Find("13"), false);
  ASSERT_TRUE(space.Until([&] { return QueltBag::Carries(shell); }));
  // Gives the room time to hear that she carries the item. The phone can learn of it from nowhere
  // else.
  SilentSeconds(0.5);
  // WhileTheLineIsBad can't be used here, as it waits until this device is back in the room, and
  // her place is to pass to the phone instead.
  if (GetParam() == Line::Cut) {
    Multiplayer::Client().line()->Break();
    ASSERT_TRUE(space.Until([] { return !Multiplayer::InRoom(); }));
  } else {
    Silence(true);
    // Six seconds are past the five after which she may go on elsewhere, but short of the ten at
    // which the line is given up. Her old place is therefore still taken when the phone asks to
    // come in.
    SilentSeconds(6);
  }
  OtherDevice phone{space.service.address(), space.scene, "lena"};
  ASSERT_EQ(phone.Ask("enter"), "there");
  EXPECT_TRUE(phone.Says("1", "carries " + shell));
  // One copy means that it neither went with the old device nor was made again for the new one.
  EXPECT_EQ(phone.Ask("copies"), "1") << "what her script made";
  // This device hears where her place is now.
  ASSERT_TRUE(space.Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  const auto* popup = Scenes::Kept().top().Below<Quelt::UI::QueltPopupView>(false);
  EXPECT_EQ(popup ? popup->messageText->text() : "", Quelt::UI::QueltLoc::Get("photon.elsewhere.body"));
}

// Both makers have moved and written the same while her line was down: before her, and after her.
TEST_P(OnABadLine, TheLastWordOfTwoMakersCounts) {
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet("lena");  // at another device: Ben may not change her space
  const auto ours = [&](const char* id) {
    space.Move(id, {7, 1, 0});
    space.Element(id).SetPhotonName("Ours");
    space.Element(id).SetElementProps(R"({"size":7.0})");
  };
  const auto theirs = [&](const std::string& id) {  // as no time passes here
    ben->Ask("move " + id + " 3");
    ben->Ask("name " + id + " Theirs");
    ben->Ask("size " + id + " 3.0");
    // Waiting for Mia to see his change makes sure that it really was made and told before the
    // next step, so the order of the two makers is certain.
    EXPECT_TRUE(mia->Says("3 Theirs 3", "state " + id)) << "it is told once the thing rests";
  };
  for (const char* id : {"21", "22"}) space.Move(id, {1, 1, 0});  // so that they are hers
  SilentSeconds(1);
  WhileTheLineIsBad([&] {
    theirs("21");
    ours("21");
    ours("22");
    // Without a frame between them, her changes to 22 might not be taken in before Ben's, which
    // are meant to be the later ones.
    space.stage.Frame();
    theirs("22");
  });
  // Gives "7 Ours 7" for thing 21 and "3 Theirs 3" for thing 22, the form in which the devices
  // answer "state". Rounding keeps small remainders of a movement out of the comparison.
  for (const auto& [id, x, name] : {std::tuple("21", 7, "Ours"), std::tuple("22", 3, "Theirs")}) {
    const std::string all = std::to_string(x) + " " + name + " " + std::to_string(x);
    // `id = id` makes a copy of its own for the lambda, as names from a structured binding
    // couldn't be captured before C++20.
    const auto here = [&, id = id] {
      const RuntimeMadeObject& element = space.Element(id);
      return std::to_string(std::lround(element.node().position().x)) + " " + element.myName + " " +
             std::to_string(std::lround(element.Props().size));
    };
    EXPECT_TRUE(space.Until([&] { return here() == all; }, 10)) << id << ": " << here();
    for (auto* other : {&ben, &mia})
      EXPECT_TRUE(space.Until([&, id = id] { return (*other)->Ask("state " + std::string(id), space) == all; }, 10))
          << id << ": " << (*other)->Ask("state " + std::string(id), space);
  }
}

// Both lines were down. Ben has moved and written the same as she did, but before her. He is back first, and then last.
TEST_F(WithoutALine, TheLastWordCountsWhoeverIsBackFirst) {
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet("lena");
  const auto isBen = [&](const char* online) { return ben->Says(online, "online"); };
  for (const auto& [id, benIsFirst] : {std::pair("21", true), std::pair("22", false)}) {
    SCOPED_TRACE(benIsFirst ? "Ben is back first" : "Ben is back last");
    WhileTheLineIsDown([&, id = std::string(id), benIsFirst = benIsFirst] {
      ben->Ask("drop");
      ASSERT_TRUE(isBen("no"));
      ben->Ask("move " + id + " 3");
      ben->Ask("name " + id + " Theirs");
      // Ben's changes are made and a little time has passed before hers begin, so hers are later
      // by the clock on either device.
      AMomentLater();
      space.Move(id, {7, 1, 0});
      space.Element(id).SetPhotonName("Ours");
      // In the first round he has to be online again while she is still out. In the second his
      // device is frozen, so that he can't be back before she is.
      if (benIsFirst)
        EXPECT_TRUE(isBen("yes"));
      else
        ben->Freeze(true);
    });
    // Only the second round froze him; in the first this changes nothing.
    ben->Freeze(false);
    ASSERT_TRUE(isBen("yes"));
    const auto here = [&, id = id] {
      const RuntimeMadeObject& element = space.Element(id);
      return std::to_string(std::lround(element.node().position().x)) + " " + element.myName;
    };
    // Leaves time for Ben's older words to arrive after hers. If arrival were what counts, they
    // would win now.
    SilentSeconds(2);
    EXPECT_EQ(here(), "7 Ours");
    for (auto* other : {&ben, &mia})
      EXPECT_TRUE((*other)->Ask("state " + std::string(id), space).starts_with("7 Ours")) << id;
  }
}

// Ben switches the same things as she does while her line is down: before her, and after her.
TEST_F(WithoutALine, TheLastWordAboutSwitchesAndZonesCounts) {
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet();
  // For 31 and 41 Ben speaks first and she has the last word, High and on. For 32 and 42 it is the
  // other way round, so his Low and on have to hold. Both pauses are needed to keep the three
  // groups of changes apart in time.
  WhileTheLineIsDown([&] {
    ben->Ask("switch 31 Low");
    ben->Ask("zone 41 off");
    AMomentLater();
    QueltControl::Get("31")->SetState("High");
    ZoneState::SetOn(QueltZone::Find("41"), true);
    QueltControl::Get("32")->SetState("High");
    ZoneState::SetOn(QueltZone::Find("42"), false);
    AMomentLater();
    ben->Ask("switch 32 Low");
    ben->Ask("zone 42 on");
  });
  const auto here = [] {
    std::string all;
    for (const char* id : {"31", "32"}) all += QueltControl::Get(id)->State() + " ";
    for (const char* id : {"41", "42"}) all += ZoneState::IsOn(QueltZone::Find(id)) ? "on " : "off ";
    return all;
  };
  EXPECT_TRUE(space.Until([&] { return here() == "High Low on on "; }, 5)) << here();
  SilentSeconds(4);  // its own word counts here for a while
  EXPECT_EQ(here(), "High Low on on ");
  std::string there;
  // Mia did nothing herself, so her answers show what the room settled on and not what somebody
  // still remembers of their own doing.
  for (const char* ask : {"switched 31", "switched 32", "zoned 41", "zoned 42"}) there += mia->Ask(ask, space) + " ";
  EXPECT_EQ(there, "High Low on on ");
}

// The line of Mia's tablet dies without a word, and she goes on with her phone.
TEST_F(WithoutALine, WhatAScriptGaveGoesAlongToAnotherDevice) {
  const std::string shell = MakeItem();
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet();
  const std::vector<RoomPlayer*> all = Net::Everyone();
  const auto player = std::ranges::find(all, "mia", &NameOf);
  ASSERT_NE(player, all.end());
  // The gift comes from this program and not from Mia's, so what the phone finds later can't come
  // from anything she did on her tablet.
  ItemGifts::Give({*player}, shell, 2);  // as scripts do
  const auto has = [&](OtherDevice& device) {
    return space.Until([&] { return device.Ask("carries " + shell, space) == "2"; }, 10);
  };
  ASSERT_TRUE(has(*mia));
  SilentSeconds(0.5);  // the room hears of it
  mia->Freeze(true);
  // Between five and ten seconds: the tablet still has its place in the room, but she may already
  // take it over from elsewhere.
  SilentSeconds(6);
  OtherDevice phone{space.service.address(), space.scene, "mia"};
  ASSERT_EQ(phone.Ask("enter", space), "there");
  EXPECT_TRUE(has(phone));
  // The phone has to take the tablet's place. If it were let in beside it, there would be four.
  EXPECT_EQ(Net::EveryoneNow().size(), 3u) << "she is here once";
}

// Her device decides and runs the scripts of the room. When its line is bad, Ben's goes on with them.
TEST_P(OnABadLine, WhatScriptsMakeIsThereOnce) {
  constexpr int All = 8;
  ASSERT_TRUE(SpaceScripts::Keep(space, {"made"},
                                 {AtStart({Block("control_repeat", {{"count", All}},
                                                 {{Block("control_create_clone", {{"target", "13"}}), CountUp("made"),
                                                   Block("control_wait_seconds", {{"seconds", 1}})}})})}));
  // She enters before Ben is there at all, which makes her device the one that decides.
  ASSERT_TRUE(space.Enter());
  space.service.AddPerson("ben");
  ben.emplace(space.service.address(), space.scene, "ben");
  ASSERT_EQ(ben->Ask("enter", space), "there");
  ben->Ask("play", space);
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  PageData& page = *PageManager::Instance->GetPage("Scripts");  // from the start, now that both are here
  PageManager::Instance->StopPage(page);
  // The script already ran as play began. Its copies have to be gone before it is started again,
  // or they would be counted with the new ones.
  ASSERT_TRUE(space.Until([&] { return !page.IsExecuting && SpaceScripts::Copies() == 0; }));
  SilentSeconds(1);
  PageManager::Instance->ExecutePage(page);
  // Three of eight rounds are done, so there is something to lose and something left to go on
  // with.
  ASSERT_TRUE(space.Until([] { return SpaceScripts::Count("made") == 3; }));
  SilentSeconds(0.3);  // the room hears of it
  ASSERT_TRUE(Net::Decides());
  // There is nothing to do by hand: the script itself is what goes on while the line is bad.
  WhileTheLineIsBad([] {});
  // What her device did on a silent line is done again: a second's worth, until it waits for an answer.
  const int most = GetParam() == Line::Cut ? All : All + 2;
  EXPECT_TRUE(space.Until([&] { return std::stoi(ben->Ask("count made", space)) >= All; }, 30));
  // Rounds beyond the allowed ones would come within this time and be seen in the count.
  SilentSeconds(3);
  const int made = SpaceScripts::Count("made");
  EXPECT_GE(made, All);
  EXPECT_LE(made, most);
  // Compared with the count and not with 8, since a round may be repeated on a silent line. What
  // has to hold is that each counted round has its one clone, here and at Ben's.
  EXPECT_EQ(SpaceScripts::Copies(), made);
  EXPECT_EQ(ben->Ask("copies", space), std::to_string(made));
}

// What she sets off for everybody holds them, and lets them go again.
TEST_F(WithoutALine, WhatIsForEverybodyReachesTheOthers) {
  // Makes a script that does the same action to everybody and sends its name as a message, so both
  // the state and the news can be checked.
  const auto click = [](const char* on, const char* action) {
    return Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", on}},
                  {Block("players_freeze", {{"action", action}, {"audience", "All users connected"}}),
                   Block("events_send_notification", {{"message", action}, {"target", "All users connected"}})});
  };
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {click(Bell, "Freeze"), click("13", "Unfreeze")}));
  Meet();
  // The order matters: "no" after Unfreeze means something only because the round before has
  // frozen them all.
  for (const auto& [thing, action, frozen] : {std::tuple(Bell, "Freeze", "yes"), std::tuple("13", "Unfreeze", "no")}) {
    SCOPED_TRACE(action);
    WhileTheLineIsDown([&, thing = thing] { space.Element(thing).node().Need<WorldPointerListener>().Clicked(); });
    for (auto* other : {&ben, &mia}) {
      EXPECT_TRUE(space.Until([&, frozen = frozen] { return (*other)->Ask("frozen", space) == frozen; }, 5));
      EXPECT_TRUE(space.Until(
          [&, said = std::string(action) + ";"] {
            return (*other)->Ask("toasts", space).find(said) != std::string::npos;
          },
          5));
    }
    SilentSeconds(0.5);
    // std::string makes this compare the words; two plain pointers would be compared by address.
    EXPECT_EQ(FreezePlayer::Frozen(), frozen == std::string("yes")) << "she too";
  }
}

// Mia was shown something else, and might not use a control. Then all are told the same.
TEST_F(WithoutALine, WhatIsSaidToAllEndsWhatWasSaidToOne) {
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet();
  const std::vector<RoomPlayer*> all = Net::Everyone();
  const std::vector<RoomPlayer*> one{*std::ranges::find(all, "mia", &NameOf)};
  const auto says = [&](const char* answer, const char* question) {
    EXPECT_TRUE(space.Until([&] { return mia->Ask(question, space) == answer; }, 5)) << question;
  };
  // Mia alone gets the text and the ban. Both are checked on her device before the line goes, so
  // that there is something for the later word to all to replace.
  QueltObjectScreen::Find("51")->ShowText("Well done", one);
  QueltControl::Get("31")->Allow(false, &one);
  says("Well done", "shown 51");
  says("no", "may 31");
  WhileTheLineIsDown([] {
    QueltObjectScreen::Find("51")->ShowText("Go to the hall");
    // With nullptr in place of a list the permission is for everybody, which has to lift the ban
    // for Mia as well.
    QueltControl::Get("31")->Allow(true, nullptr);
  });
  says("Go to the hall", "shown 51");
  says("yes", "may 31");
}

// All that the catalogue offers, done for everybody. The others hear as much of it as with a good line.
TEST_F(WithoutALine, EveryBlockForEverybodyReachesTheOthers) {
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rings"}, {}));
  Meet();
  const Blocks blocks = ChosenBlocks::Commands();
  // Each block has a page of its own. The pages live as long as the test, because what is set off
  // isn't waited for and may still be running when runAll returns.
  std::vector<TestPage> pages(blocks.size());
  const auto runAll = [&] {
    for (size_t i = 0; i < blocks.size(); ++i) pages[i].SetOff({blocks[i]}, Net::Me()->actor).Forget();
  };
  using Counts = std::map<std::string, int>;
  // Adds what Mia has heard to the counts, word by word, and returns false if there was nothing
  // new.
  const auto hears = [&](Counts& all) {
    const std::string news = mia->Ask("heard", space);
    for (const std::string& one : Text::Split(news, " ")) ++all[one];
    return !news.empty();
  };
  const auto heard = [&] {  // until nothing more has come for two seconds
    Counts all;
    do SilentSeconds(2);
    while (hears(all));
    return all;
  };
  // The first run brings the room into the state that the blocks ask for, and what it causes is
  // thrown away. The second is the measure, as the third, on the broken line, starts from the same
  // state.
  runAll();
  heard();  // what is so already isn't told again
  runAll();
  const auto usual = heard();
  WhileTheLineIsDown(runAll);
  Counts late;
  space.Until([&] {
    hears(late);
    // Asks for at least as much as usual. Reading late[...] adds a missing word with 0, so what
    // was never heard counts as too few.
    return std::ranges::all_of(usual, [&](const auto& one) { return late[one.first] >= one.second; });
  });
  // With an empty measure the comparison below would have nothing to check and would pass, so
  // there have to be more than twenty kinds of news.
  EXPECT_GT(usual.size(), 20u);
  for (const auto& [what, count] : usual) EXPECT_GE(late[what], count) << what;
}

}  // namespace
