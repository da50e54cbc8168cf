// A first lesson, made without a rule or a script: it opens what it asks for, counts what people do, and begins from
// the start for the next group.
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/ObjectivesWindows.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/results/EventWords.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/network/hub/QueltSessions.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Talks.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// The person here learns alone, and this device decides. The quiz has one question; "a" is right.
struct FirstLessonTest : LearnersTest {
  // Id of the stored document. It is empty until Open has run, so a test that names the quiz in a
  // task has to call Open first.
  std::string quiz;

  // Builds the lesson in the order its parts need each other: the quiz is stored first because the
  // task names its id, then the room is entered and furnished, and the blocks are given once the
  // scene has loaded, since Give needs the elements. An ASSERT in here leaves Open alone; the test
  // that called it goes on, so later failures can stem from this one.
  void Open() {
    QuizDef def = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
    def.items[0].text.Set("en", "Which one?");
    QuestionTypes::SetWords(def.items[0].data, "choices",
                            {QuestionTypes::Word("a", "en", "This", true), QuestionTypes::Word("b", "en", "That")});
    // def is moved from and isn't to be read after this. Creating takes time, so Done is polled
    // before Result is read.
    const auto made = QueltQuizzes::Create(std::move(def));
    ASSERT_TRUE(Until([&] { return made.Done(); }));
    quiz = made.Result().document->id;
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    maker->node().Need<PageManager>();
    // Task "a" is done by the quiz, "b" by looking at element "12". As the quiz comes first, a
    // test can tell by the current task whether the quiz has counted.
    Give("11", R"({"objectives":{"tasks":[{"id":"a","done":{"kind":"quiz","target":")" + quiz + R"("}},
                  {"id":"b","done":{"kind":"look","target":"12"}}]}})");
    // Task and several tests read Present()[0] without asking, so a list has to be there from here
    // on.
    ASSERT_EQ(QueltObjectives::Present().size(), 1u);
  }
  // What the element was given before is replaced, so a test can turn "12" from a lamp into a lock
  // by calling this again. The element must exist, since WithId is followed without a check.
  static void Give(const char* id, const std::string& blocks) { RuntimeMadeObject::WithId(id)->SetElementBlob(blocks); }
  static const TaskDef* Task() { return QueltObjectives::Present()[0]->View().Current(); }
  // A run that is over doesn't count, even if it is still the one playing. After a new beginning
  // this waits past the old run until one can be answered.
  bool Asks() {
    return Until([] { return QueltQuizzes::Playing() && !QueltQuizzes::Playing()->Over(); });
  }
};

// Open isn't called here, so neither its quiz nor its tasks can promise points: the score display
// has the talk alone to go by.
TEST_F(FirstLessonTest, ATalkPromisesPointsOnlyUntilItIsOver) {
  Enter();
  Talk asks("d1");
  asks.Choice("ask", {{"yes", "Yes", "", 10}}).def.settings.points = true;
  const Own<DialogueRun> talk = QueltDialogues::Start(asks.Done(), {});
  EXPECT_TRUE(ScoreHud::Live());
  // talk still owns the run after Stop, so the display has to go by whether the run goes on, not
  // by whether it exists.
  talk->Stop();
  EXPECT_FALSE(ScoreHud::Live()) << "in the next room, too";
}

// Plays the lesson up to its second task, changes the room as scripts would, and ends the session.
// Then it checks that the person starts from nothing, that the results still show the old points,
// and that a newcomer gets the room as it was made.
TEST_F(FirstLessonTest, CountsByItselfAndBeginsFromTheStartForTheNextGroup) {
  Open();
  EXPECT_TRUE(Until(&ScoreHud::Live)) << "somebody can get points here";
  ASSERT_TRUE(Asks()) << "its task opens the quiz";
  // The quiz has one question, so Next after the answer ends it, and that completes task "a".
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  ASSERT_TRUE(Until([] { return Task() && Task()->id == "b"; }));
  ASSERT_TRUE(Until([] { return QueltScore::Get("points") == 20; })) << "for the answer and for the task";
  // Raises once more what the finished task has already reported, with the same target and detail.
  // If it counted again, the score would climb above 20; CatchUp gives it the time to do so.
  ScoreEvents::Raise({.id = "task.done", .target = QueltObjectives::Present()[0]->Id(), .detail = "a"});
  CatchUp();
  EXPECT_EQ(QueltScore::Get("points"), 20) << "nothing counts twice";

  // The id is awaited before it is kept. An empty first would make the later comparison accept
  // whatever id comes, even that of this same session.
  ASSERT_TRUE(Until([] { return !QueltSessions::Current().empty(); }));
  const std::string first = QueltSessions::Current();
  // Leaves a value of the person behind, so that the new session has something to clear. It is
  // looked up under the same two names further down.
  PersonValues::Show("photos", "12", 3);
  // What scripts do.
  RuntimeMadeObject::WithId("12")->Play("RPC_SetMeshRenderer", false);
  RuntimeMadeObject::WithId("12")->Play("RPC_ChangeMaterialsColors", 1.0f, 0.0f, 0.0f, 1.0f);
  // Once the element is deleted, WithId("13") gives null. The same question tells later whether it
  // has come back.
  RuntimeMadeObject::WithId("13")->OnClickDelete(true);
  ASSERT_TRUE(
      Until([] { return !RuntimeMadeObject::WithId("12")->isMeshVisible && !RuntimeMadeObject::WithId("13"); }));
  // This one call has to bring back the first task, a new session id and a score of 0. They
  // needn't arrive together, so task and id are awaited one by one before the points are read.
  QueltScore::EndSession(true);
  ASSERT_TRUE(Until([] { return Task() && Task()->id == "a"; }));
  // Between two sessions the id can be empty, and empty differs from first as well. Both halves
  // are needed to know that the new session has begun.
  ASSERT_TRUE(Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != first; }));
  CatchUp();
  EXPECT_EQ(QueltScore::Get("points"), 0);
  EXPECT_FALSE(PersonValues::Of(Net::Me(), "photos", "12")) << "scripts ask others for what they did since";
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  stage.Run(1.5);  // until the figure has risen
  const auto shows = [&](const char* words) {
    for (const Label* label : stage.Find("QueltResults").AllBelow<Label>(false)) {
      if (label->text() == words) return true;
    }
    return false;
  };
  EXPECT_TRUE(shows("20")) << "the results are those of the session that is over";
  stage.Click("QueltResults/Card/Footer/score.results.back");
  ASSERT_TRUE(Asks()) << "the next person finds the quiz anew";
  // The first run held the answer "a". An empty list shows that this is a new run and not the old
  // one opened again.
  EXPECT_TRUE(QueltQuizzes::Playing()->answers.empty());
  EXPECT_TRUE(Until([] { return RuntimeMadeObject::WithId("12")->isMeshVisible && RuntimeMadeObject::WithId("13"); }))
      << "the space is as its makers left it, though none of them is here";

  // Notes which calls reach a newcomer's view of element "12". The values are ignored: that a call
  // came is enough.
  struct Ear : Object {
    bool shown = false, painted = false;
    void HearShown(bool) { shown = true; }
    void HearPaint(float) { painted = true; }
  };
  Guest& late = others.Add("late");
  auto view = Make<RoomView>(*late.client);
  auto ear = Make<Ear>();
  // Listeners and id are set before the guest connects. Calls kept for newcomers may arrive as
  // soon as they join, and one that found no listener would be missed.
  view->calls.Add("RPC_SetMeshRenderer", ear.Get(), &Ear::HearShown);
  view->calls.Add("RPC_ChangeMaterialsColors", ear.Get(), &Ear::HearPaint);
  // The view takes the network id that "12" has on this device, so calls to that element arrive
  // here too.
  view->SetId(RuntimeMadeObject::WithId("12")->node().Get<NetView>()->id());
  late.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, "late"));
  late.Meet("scene:42", "scene-42-together-abcdef");
  // Once the call that shows the element has come, calls are known to reach this view. So a
  // missing colour means that none was kept, not that nothing has arrived yet.
  ASSERT_TRUE(Until([&] { return ear->shown; }));
  CatchUp();
  EXPECT_FALSE(ear->painted) << "who comes later finds it so too";
}

TEST_F(FirstLessonTest, WhoMayHaveComeToEditOpensTheFirstQuizThemselves) {
  // Given before Open, so that the person already has the right to write when they enter the room.
  PlainWorld::LetWrite(backend.service, 42, "tester");
  Open();
  // This wait is meant to run out: Until gives false after its limit of 5, so the quiz is watched
  // for that long and not just in one frame.
  EXPECT_FALSE(Until([] { return QueltQuizzes::Playing(); }, 5));
  stage.Click(stage.Shown("Open"));
  EXPECT_TRUE(Asks());
}

// The last task may be done in a window of its own, and people read there for a while.
TEST_F(FirstLessonTest, ThatAllIsDoneIsSaidOnceTheResultOfTheQuizIsRead) {
  Open();
  // Replaces the two tasks by the quiz alone, so that finishing it finishes the whole list.
  Give("11", R"({"objectives":{"tasks":[{"id":"a","done":{"kind":"quiz","target":")" + quiz + R"("}}]}})");
  ASSERT_TRUE(Asks());
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  ASSERT_TRUE(Until([] { return QueltObjectives::Present()[0]->Progress().finished > 0; }));
  // The list is done, but the result of the quiz is still on show. The long wait makes sure that
  // the window holds back for the reader and isn't merely a little late.
  stage.Run(20);
  EXPECT_FALSE(ObjectivesWindows::FinishedIsOpen());
  // Next() above led from the question to the result. This click on the card leaves the result,
  // which is the sign that it has been read.
  stage.Click("QueltQuizCard/Card/Footer/Next");
  ASSERT_TRUE(Until(&ObjectivesWindows::FinishedIsOpen, 5));
  // The same point is clicked twice: right after the window opens the click is ignored, and once 2
  // more have passed it closes the window.
  const Vector2 beside{30, 300};
  stage.ClickAt(beside);
  EXPECT_TRUE(ObjectivesWindows::FinishedIsOpen()) << "that was meant for the room";
  stage.Run(2);
  stage.ClickAt(beside);
  EXPECT_FALSE(ObjectivesWindows::FinishedIsOpen());
}

TEST_F(FirstLessonTest, AQuizThatWasLedDoesNotGoOnInTheNextSession) {
  Open();
  const auto live = [] {
    return std::ranges::any_of(QueltQuizzes::Runs(true), [](const QuizRunState& run) { return run.live; });
  };
  // The result of Launch is dropped, so the test learns from the runs themselves when the quiz is
  // live.
  QueltQuizzes::Launch(quiz, {.live = true, .led = true}).Forget();
  ASSERT_TRUE(Until(live));
  NewSession::ForAll();
  // A fixed wait instead of Until: a run taken over into the new session gets time to show up,
  // where Until would be content with the first frame without one.
  stage.Run(3);
  EXPECT_FALSE(live());
}

TEST_F(FirstLessonTest, NobodyIsAskedWhetherToLeaveAQuizOfTheLastSession) {
  Open();
  ASSERT_TRUE(Asks());
  // Escape in the middle of the quiz brings up the question whether to leave. It has to be open
  // before the session ends, or its absence afterwards would show nothing.
  stage.Press(Key::Escape);
  ASSERT_TRUE(Until(&Quelt::UI::QueltPopup::IsOpen, 5));
  QueltScore::EndSession(true);
  EXPECT_TRUE(Until([] { return ScoreResults::IsOpen() && !Quelt::UI::QueltPopup::IsOpen(); }));
}

// A script ends the lesson, and its trainer does so in the same moment.
TEST_F(FirstLessonTest, EndedTwiceItStillShowsWhatPeopleHaveReached) {
  Open();
  ASSERT_TRUE(Asks());
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  ASSERT_TRUE(Until([] { return QueltScore::Get("points") == 20 && !QueltSessions::Current().empty(); }));
  // Ends the session and waits until there is an id other than the one before. It returns a bool
  // for the caller to assert, because ASSERT can't be used in a lambda that returns a value.
  const auto end = [&] {
    const std::string before = QueltSessions::Current();
    QueltScore::EndSession(true);
    return Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != before; });
  };
  ASSERT_TRUE(end());
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  // Nobody has answered anything in the session that ends here, so its own results would have no
  // 20 to show. They must come from the session before.
  ASSERT_TRUE(end());
  stage.Run(1.5);  // until the figure has risen
  std::set<std::string> words;
  for (const Label* label : stage.Find("QueltResults").AllBelow<Label>(false)) words.insert(label->text());
  EXPECT_TRUE(words.contains("20"));
}

TEST_F(FirstLessonTest, WhoWearsAHeadsetOpensTheQuizOfATaskOnTheWrist) {
  Open();
  ASSERT_TRUE(Asks());
  const KeptTool tool = RoomTools::Find(RoomTools::Of(RoomTool::Group::Wrist), "TaskOpens");
  ASSERT_TRUE(tool && tool->IsShown());
  EXPECT_EQ(tool->face().label, "objectives.open.quiz");
  // Closing without an answer leaves task "a" undone. The quiz must stay away during the next 6,
  // so that its opening below is due to the tool.
  QuizPlayer::Close();
  stage.Run(6);
  EXPECT_FALSE(QueltQuizzes::Playing());
  RoomTools::Press(tool);
  EXPECT_TRUE(Asks());
}

// Gives one person what a new beginning has to undo: a finished task, points, and an item taken
// from the room. Beside it stand two things that must survive: the guest's 5 points and the item
// that the role brings.
TEST_F(FirstLessonTest, AHostLetsOnePersonBeginAgain) {
  Open();
  ASSERT_TRUE(Asks());
  QueltQuizzes::Playing()->Answer("a");
  QueltQuizzes::Playing()->Next();
  ASSERT_TRUE(Until([] { return Task() && Task()->id == "b"; }));
  ASSERT_TRUE(Until([] { return QueltScore::Get("points") == 20; }));
  Guest& lena = Come("lena");
  QueltScore::Add("points", 5, {Net::Find(lena.actor())});
  ItemDef key;
  key.name.Set("en", "Key");
  const auto made = QueltItems::Library().Create(key);
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  const std::string type = made.Result().document->id;
  // The role names the item by its id, so the type is created first. The role in turn must be
  // known before it is assigned.
  Give("12", R"({"players":{"roles":[{"id":"guard","does":{"items":[")" + type + R"("]}}],"teams":[]}})");
  ASSERT_TRUE(Until([] { return QueltPlayers::Setup().HasRoles(); }));
  QueltPlayers::Assign(Net::Me(), "guard", std::nullopt, false);
  ASSERT_TRUE(Until([] { return QueltBag::All().size() == 1; })) << "with which the role begins";
  Give("13", R"({"item":{"type":")" + type + R"("}})");
  ASSERT_TRUE(Until([] { return QueltItem::Find("13") && QueltItem::Find("13")->Def(); }));
  QueltItemRoom::Take(*QueltItem::Find("13"), true);
  ASSERT_TRUE(Until([] { return QueltBag::All().size() == 2; }));
  // The bag has to go from 2 back to 1. The count alone doesn't say which item went, so Left is
  // asked for "13" too.
  NewSession::For(*Net::Me());
  ASSERT_TRUE(Until([] { return Task() && Task()->id == "a"; }));
  EXPECT_TRUE(Until([] { return QueltItem::Find("13")->Left(); })) << "others can have it now";
  EXPECT_TRUE(Until([] { return QueltBag::All().size() == 1; })) << "what their role begins with";
  ASSERT_TRUE(Asks()) << "also their quiz";
  EXPECT_TRUE(QueltQuizzes::Playing()->answers.empty());
  // The person's own points are awaited first, so that the guest's 5 are read after the clearing
  // and not before it.
  ASSERT_TRUE(Until([] { return QueltScore::Get("points") == 0; }));
  EXPECT_EQ(QueltScore::Get("points", Net::Find(lena.actor())), 5);
}

TEST_F(FirstLessonTest, CheckNamesWhatNobodyCanDo) {
  Open();
  // Joins the keys in the order they are found, with a space after each one, which is why the
  // expected texts end in a space. An empty text means no fault. As whole texts are compared, a
  // fault too many is noticed as well.
  const auto problems = [] {
    std::string all;
    for (const QueltSceneCheck::Problem& problem : QueltSceneCheck::Find()) all += problem.lineKey + " ";
    return all;
  };
  // Makes "12" something to look at, so that task "b" can be done. The table below starts from a
  // lesson without faults.
  Give("12", R"({"inspect":{}})");
  CatchUp();
  EXPECT_EQ(problems(), "");
  const auto keys = QueltItems::Library().Create(ItemDef{});
  ASSERT_TRUE(Until([&] { return keys.Done(); }));
  // The ids carry their quotation marks already and go into the JSON as they are. lock asks for
  // the key, theirs lays one out for each person, and hidden does the same out of sight.
  const std::string key = '"' + keys.Result().document->id + '"', lock = R"({"control":{"use":{"item":)" + key + "}}}",
                    theirs = R"({"item":{"mode":"personal","type":)" + key + "}}",
                    hidden = R"({"item":{"mode":"personal","hidden":true,"type":)" + key + "}}";
  // An item that can't be held in the hand. In the table it can't be put on a spot, and a lock
  // that wants it in use finds no item.
  ItemDef stowed;
  stowed.carry.hand = false;
  const auto letters = QueltItems::Library().Create(stowed);
  ASSERT_TRUE(Until([&] { return letters.Done(); }));
  const std::string letter = '"' + letters.Result().document->id + '"';  // it goes into the bag alone
  // The base has one chapter with "doc_1" in it. With this shelf a task to read "doc_1" can be
  // done, while one for "doc_2" is still reported.
  DocDef base;
  base.kind = DocDef::Knowledge;
  base.chapters = {{.docs = {"doc_1"}}};
  const auto bases = QueltDocs::Library().Create(base);
  ASSERT_TRUE(Until([&] { return bases.Done(); }));
  const std::string shelf = '"' + bases.Result().document->id + '"';
  // "hi" leads to "end", which ends with "done". Nothing leads to "lost", so its ending "never"
  // can't be reached, and a task that waits for it is reported as gone.
  Talk talk("");
  talk.Line("hi", "Hello!", "end").End("end", "done").End("lost", "never");
  const auto talks = QueltDialogues::Library().Create(talk.def);
  ASSERT_TRUE(Until([&] { return talks.Done(); }));
  CharacterDef speaker;
  speaker.behaviour.dialogue = talks.Result().document->id;
  const auto speakers = QueltCharacters::Library().Create(speaker);
  ASSERT_TRUE(Until([&] { return speakers.Done(); }));
  const std::string dialogue = '"' + speaker.behaviour.dialogue + '"',
                    ada = R"({"character":{"libraryId":")" + speakers.Result().document->id + "\"}}",
                    lever = R"({"control":{"kind":"switch","states":[{"name":"Off"},{"name":"On"}]}})";
  // A row gives as many fields as it needs, and the rest keep the defaults below. For example, to
  // carry one key is possible with theirs as "13", but with "count":2 the same room gives
  // check.task.noItem, since one person finds one key there.
  const struct {
    std::string done, problem, lamp = R"({"inspect":{}})", picture = "{}";  // what "12" and "13" are
    std::string scope = "person", can = "{}", does = "{}";                  // whose task it is, and the only role
  } cases[]{
      {R"({"kind":"photo","target":"object:13"})", "check.task.noTool "},
      {R"({"kind":"photo","target":"object:12"})", "check.task.noSubject "},  // a light
      {R"({"kind":"use","target":"12"})", "check.task.gone "},
      {R"({"kind":"reach","target":"object:12"})", ""},
      {R"({"kind":"reach"})", "check.task.gone "},
      {R"({"kind":"dialogue","target":"d_1"})", "check.task.noDialogue "},
      {R"({"kind":"script"})", "check.task.noScript "},
      {R"({"kind":"read","target":"doc_1"})", "check.task.noDocument "},
      {R"({"kind":"read","target":"doc_1"})", "", R"({"docboard":{"doc":"doc_1"}})"},
      {R"({"kind":"read","target":"doc_1"})", "check.task.noDocument ",
       R"({"docboard":{"doc":"doc_1","reader":false,"kit":false}})"},
      {R"({"kind":"read","target":"doc_1"})", "", R"({"docs":{"kbs":[)" + shelf + "]}}"},
      {R"({"kind":"read","target":"doc_2"})", "check.task.noDocument ", R"({"docs":{"kbs":[)" + shelf + "]}}"},
      {R"({"kind":"carry","item":"tag:metal"})", "check.task.noItem "},
      {R"({"kind":"clue","target":"c_nobodyGives"})", "check.task.noClue "},
      {R"({"kind":"quiz","target":")" + quiz + R"(","min":10})", ""},
      {R"({"kind":"quiz","target":")" + quiz + R"(","min":80})", "check.task.tooManyPoints "},
      {R"({"kind":"tasks","tasks":["11/a"]})", "check.task.waits "},
      {R"({"kind":"use","target":"12"})", "check.control.noItem check.task.noItem ", lock},
      {R"({"kind":"use","target":"12"})", "", lock, theirs},
      {R"({"kind":"use","target":"12","item":)" + key + "}", "", lock, theirs},
      {R"({"kind":"use","target":"12","item":)" + key + "}", "check.task.otherItem ", R"({"control":{}})", theirs},
      {R"({"kind":"use","target":"12"})", "check.task.notForAll ", R"({"control":{"who":"hosts"}})"},
      {R"({"kind":"use","target":"12","extra":"On"})", "",
       R"({"control":{"who":"hosts","kind":"switch","states":[{"name":"Off"},{"name":"On"}]}})"},
      {R"({"kind":"carry","item":)" + key + "}", "", "{}", theirs},
      {R"({"kind":"carry","count":2,"item":)" + key + "}", "check.task.noItem ", "{}", theirs},
      {R"({"kind":"carry","item":)" + key + "}", "check.task.noItem ", "{}", hidden},
      {R"({"kind":"reach","target":"object:13"})", "check.task.hidden ", "{}", hidden},
      {R"({"kind":"hunt","target":"12"})", "", R"({"hunt":{"find":[{"placed":"13"}]}})", theirs},
      {R"({"kind":"hunt","target":"12"})", "check.hunt.tooFew check.task.noItem ",
       R"({"hunt":{"find":[{"placed":"deleted"}]}})"},
      {R"({"kind":"hunt","target":"12","count":1})", "check.hunt.tooFew ",
       R"({"hunt":{"find":[{"placed":"13"},{"tag":"fruit","count":3}]}})", theirs},
      {R"({"kind":"reach","target":"zone:12"})", "", R"({"zone":{"effects":{"keepOut":{"on":true,"starts":"open"}}}})"},
      {R"({"kind":"reach","target":"zone:12"})", "check.task.closed ",
       R"({"zone":{"effects":{"keepOut":{"on":true}}}})"},
      {R"({"kind":"use","target":"12","extra":"off"})", "check.task.alreadySo ", lever},
      {R"({"kind":"use","target":"12","extra":"On"}},{"id":"b","done":{"kind":"use","target":"12","extra":"Off"})", "",
       lever},
      {R"({"kind":"use","target":"12"})", "",
       R"({"control":{"kind":"dial","dial":{"to":25,"step":10,"hasRight":true,"rightFrom":24,"rightTo":26}}})"},
      {R"({"kind":"use","target":"12"})", "check.control.neverRight ",
       R"({"control":{"kind":"dial","dial":{"to":100,"step":10,"hasRight":true}}})"},
      {R"({"kind":"reach","target":"object:13"})", "", R"({"gate":{"key":)" + key + "}}", theirs},
      {R"({"kind":"reach","target":"object:13"})", "check.gate.noKey ",
       R"({"gate":{"kind":"barrier","key":)" + key + "}}"},
      {R"({"kind":"reach","target":"object:13"})", "check.gate.closed ",
       R"({"gate":{"kind":"turnstile","key":)" + key + "}}", theirs},
      {R"({"kind":"dialogue","target":)" + dialogue + R"(,"extra":"done"})", "", ada},
      {R"({"kind":"dialogue","target":)" + dialogue + R"(,"extra":"never"})", "check.task.gone ", ada},
      {R"({"kind":"dialogue","target":)" + dialogue + "}", "check.task.notForAll ", ada, "{}", "person",
       R"({"talk":false})"},
      {R"({"kind":"use","target":"12"})", "check.task.notForAll ", lock, theirs, "person", R"({"pickUp":false})"},
      {R"({"kind":"use","target":"12"})", "", lock, theirs, "person", R"({"pickUp":false})",
       R"({"items":[)" + key + "]}"},
      {R"({"kind":"carry","item":)" + key + "}", "check.task.notForAll ", "{}", theirs, "room", R"({"pickUp":false})"},
      {R"({"kind":"put","target":"12","item":)" + letter + "}", "check.task.staysInBag ", R"({"dropSpot":{}})",
       R"({"item":{"type":)" + letter + "}}"},
      {R"({"kind":"use","target":"12"})", "check.control.noItem check.task.noItem ",
       R"({"control":{"use":{"item":)" + letter + "}}}", R"({"item":{"mode":"personal","type":)" + letter + "}}"},
      {R"({"kind":"reach","target":"object:13"})", "check.item.notAsked ", R"({"gate":{"key":)" + key + "}}",
       R"({"item":{"mode":"personal","take":"asked","type":)" + key + "}}"},
      {R"({"kind":"carry","item":)" + key + "}", "", "{}",
       R"({"item":{"mode":"personal","take":"asked","type":)" + key + "}}"},
      {R"({"kind":"quiz","target":"q_deleted"})", "check.task.gone "},
  };
  for (const auto& [done, problem, lamp, picture, scope, can, does] : cases) {
    Give("12", lamp);
    Give("13", picture);
    // done goes in as raw text. One row uses that to bring a second task: it closes "a" and opens
    // "b", and the end added here closes the last one. So the lever can go to "On" and back to
    // "Off" without a fault, though "off" by itself is alreadySo.
    Give("11", R"({"objectives":{"scope":")" + scope + R"(","tasks":[{"id":"a","done":)" + done +
                   R"(}]},"players":{"roles":[{"id":"guard","can":)" + can + R"(,"does":)" + does + "}]}}");
    EXPECT_TRUE(Until([&] { return problems() == problem; }, 5)) << done << ": " << problems();
  }

  // The last row of the table left check.task.gone standing, and that is the problem shown here.
  // Another last row would need another text below; with no problem at all, at() would throw.
  QueltSceneCheck::Find().at(0).show();
  stage.Run(0.3);
  const std::vector<Label*> words = stage.Shown("QueltObjectiveTask").AllBelow<Label>(false);
  EXPECT_TRUE(std::ranges::count(words, QueltLoc::Get("check.task.gone"), &Label::text)) << "the fault is marked there";

  // What can stay so is no fault.
  Give("11", "{}");
  // Marks the quiz as used here, while the empty "11" has no task for it any longer. That gives
  // the note check.quiz.unused.
  QueltOrganizer::UsedHere(QuizDef::Kind, quiz);
  RuntimeMadeObject::WithId("12")->SetElementBlob(
      WriteJson({{"info", {{"text", {{"en", "Oil has leaked onto the floor. What do you do first?"}}}}}}));
  Give("13", R"({"point":{"name":"A cable across the way"}})");  // nobody reads that
  CatchUp();
  std::string notes;
  for (const QueltSceneCheck::Problem& one : QueltSceneCheck::Find(false)) notes += one.lineKey + " ";
  EXPECT_EQ(notes, "check.dialogue.unused check.quiz.unused check.example ");
  EXPECT_EQ(problems(), "");
  // The English text is new and the French one is still the example. This counts as a fault and
  // not just as a note, so problems() names it.
  const Json half{{"en", "There is oil on the floor. What now?"},
                  {"fr", "De l’huile a coulé sur le sol. Que faites-vous d’abord ?"}};
  RuntimeMadeObject::WithId("12")->SetElementBlob(WriteJson({{"info", {{"text", half}}}}));
  EXPECT_EQ(problems(), "check.exampleHalf ") << "whoever reads French is asked something else";

  // A door, and its key.
  Give("11", R"({"gate":{"kind":"barrier","key":"item_key"}})");
  for (const bool each : {false, true}) {
    Give("13", each ? R"({"item":{"type":"item_key","mode":"personal"}})" : R"({"item":{"type":"item_key"}})");
    CatchUp();
    const auto found = QueltSceneCheck::Find(false);
    EXPECT_EQ(std::ranges::count(found, "check.gate.oneKey", &QueltSceneCheck::Problem::lineKey), each ? 0 : 1);
  }
  // Who has put it into the box for good can't get it again.
  for (const char* after : {"takeBack", "stay"}) {
    // Both rounds name noStart, because the list waits for a script and there is none. After
    // "stay" the key is gone for task "b", which adds noItem; the first letter of after picks what
    // is expected.
    Give("12", R"({"dropSpot":{"after":")" + std::string(after) + "\"}}");
    Give("13", theirs);
    Give("11", R"({"objectives":{"starts":"script","tasks":[{"id":"a","done":{"kind":"put","target":"12","item":)" +
                   key + R"(}},{"id":"b","done":{"kind":"carry","item":)" + key + "}}]}}");
    CatchUp();
    EXPECT_EQ(problems(), std::string("check.objectives.noStart ") + (*after == 's' ? "check.task.noItem " : ""));
  }
  // The same key belongs on a hook. If everybody has their own, the first one takes the key from the others.
  Give("11", R"({"objectives":{"tasks":[{"id":"a","done":{"kind":"put","target":"12","item":"item_key"}}]}})");
  Give("13", R"({"item":{"type":"item_key"}})");
  for (const bool own : {false, true}) {
    Give("12", own ? R"({"dropSpot":{"contents":"personal"}})" : R"({"dropSpot":{}})");
    CatchUp();
    EXPECT_EQ(problems().find("check.task.oneOnly") != std::string::npos, own);
  }
  // A lock that each learner opens with it: a task that only waits until it is open needs one of them.
  Give("12", R"({"control":{"kind":"switch"}})");
  // !*state is true for the empty text alone, so the fault is expected in the first round and must
  // be absent in the second.
  for (const char* state : {"", R"(,"extra":"On")"}) {
    Give("11", R"({"objectives":{"tasks":[{"id":"a","done":{"kind":"use","target":"12","item":"item_key")" +
                   std::string(state) + "}}]}}");
    CatchUp();
    EXPECT_EQ(problems().find("check.task.oneOnly") != std::string::npos, !*state) << problems();
  }
  // Who was given another dialogue still has one: it's the task's that nothing starts.
  for (const char* theirs : {"", "d_2"}) {
    // theirs hides the JSON of the same name from above: here it is the id of the dialogue that
    // the character has. Empty gives noTalk, and "d_2" gives noDialogue, since the task asks for
    // "d_1".
    CharacterDef ada;
    ada.behaviour.dialogue = theirs;
    const auto made = QueltCharacters::Library().Create(ada);
    ASSERT_TRUE(Until([&] { return made.Done(); }));
    Give("12", R"({"character":{"libraryId":")" + made.Result().document->id + "\"}}");
    Give("11", R"({"objectives":{"tasks":[{"id":"a","done":{"kind":"talk","target":"12","extra":"d_1"}}]}})");
    const std::string problem = *theirs ? "check.task.noDialogue" : "check.task.noTalk";
    EXPECT_TRUE(Until([&] { return problems().find(problem) != std::string::npos; })) << problems();
  }
}

TEST_F(FirstLessonTest, WhatSomebodyDidInFrenchIsReadInEnglish) {
  Open();
  Give("11", R"({"objectives":{"title":{"en":"Fire drill","fr":"Exercice incendie"},"tasks":[{"id":"a"}]}})");
  // The event carries the title in French. Its ref names the list in the room, and the English
  // title is taken from there; name alone would give the French one.
  const Json event{{"sys", "objectives"},
                   {"type", "list"},
                   {"ref", QueltObjectives::Present()[0]->Id()},
                   {"name", "Exercice incendie"},
                   {"data", {{"missed", 1}}}};
  EXPECT_EQ(EventWords::Say(event, ScoringSetup()), "Fire drill: the tasks are over");
}

TEST(EventWords, SayWhichQuestionAndWhichReply) {
  Stage stage{StartQuelt};
  const auto say = [](const char* event) { return EventWords::Say(Json::parse(event), ScoringSetup()); };
  EXPECT_EQ(say(R"({"sys":"dialogue","type":"step","ref":"d_fm","name":"Olav","data":{"node":"n1","text":"Hello!"}})"),
            "Heard “Hello!” in Olav");
  EXPECT_EQ(say(R"({"sys":"quiz","type":"answer","ref":"q_1","name":"Safety","data":{"q":"q1","right":true,"points":10,
                 "question":"What first?","text":"Stop"}})"),
            "Right: What first? – “Stop” (points: 10, Safety)");
  // Although right is true, the answer is still pending, so the sentence must not begin with
  // "Right:" as the one before does.
  EXPECT_EQ(say(R"({"sys":"quiz","type":"answer","ref":"q_1","name":"Safety","data":{"q":"q2","right":true,
                 "review":"pending","question":"Why?","text":"No idea"}})"),
            "Why? – “No idea” (Safety)");
  EXPECT_EQ(say(R"({"sys":"quiz","type":"review","ref":"q_1","name":"Safety","data":{"accepted":false,
                 "learner":"Anna","question":"Why?"}})"),
            "Answer not accepted: Anna, Why? (Safety)");
  EXPECT_EQ(say(R"({"sys":"objectives","type":"list","name":"Fire drill","data":{"done":1,"missed":1}})"),
            "Fire drill: the tasks are over");
  // For an event of an unknown kind the wording is left open, but its raw id must not show up in
  // it.
  EXPECT_EQ(say(R"({"sys":"unheard","type":"of","ref":"x_17","data":{"node":"n1"}})").find("x_17"), std::string::npos);
}

}  // namespace
