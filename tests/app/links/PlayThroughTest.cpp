// An AI agent has a lesson played through with somebody's avatar, step by step.
#include <gtest/gtest.h>

#include "app/activity/documents/DocReader.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/links/agents/AgentConsent.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Assets.h"
#include "tests/support/app/OutsideAgent.h"
#include "tests/support/app/StandBefore.h"

using namespace Quelt::Creator;
using namespace Quelt::Mcp;

namespace {

// The first element with the name wins. "none" stands in for a missing one, so a wrong name shows
// up in the notes of the steps rather than as a crash here.
std::string IdOf(std::string_view name) {
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (element->myName == name) return element->objectApiID;
  }
  return "none";
}

// Present() has to give the same list at each call, as the iterator found in it is compared with
// its end.
std::string SpotOf(std::string_view name) {
  const auto isIt = [&](const QueltDropSpot* spot) { return spot->Name() == name; };
  const auto found = std::ranges::find_if(QueltDropSpot::Present(), isIt);
  return found == QueltDropSpot::Present().end() ? "none" : (*found)->Id();
}

// The element must be in the scene, as its node is used without asking.
Vector3 PlaceOf(const std::string& id) { return RuntimeMadeObject::WithId(id)->node().position(); }

Json At(Vector3 place) { return {{"do", "tp"}, {"pos", {place.x, place.y, place.z}}, {"settle", 0.3}}; }

// Starts the play-through and keeps the person's world running until it is done, for 300 seconds
// at most. If it takes longer, the answer is empty and the comparisons fail. No pictures are taken
// unless the caller asks for them. Tests that must act during a play-through call Run themselves,
// as this one returns only at the end.
Json Play(Visitor& person, Json steps, QueltMcpPlayTest::How how = {.shots = "none"}) {
  const Task<Json> played = QueltMcpPlayTest::Run(std::move(steps), how);
  person.Until([&] { return played.Done(); }, 300);
  return played.Done() ? played.Result() : Json();
}

// "ok" for a step without a note, else the note after "+" or "-".
std::vector<std::string> Notes(const Json& answer) {
  std::vector<std::string> notes;
  for (const Json& step : PartOf(answer, "steps")) {
    std::string note = TextOf(step, "note");
    // The number of steps in a conversation is cut off, so that the tests need not know it: "3
    // steps of conversation." becomes "steps of conversation."
    if (const size_t words = note.find(" steps of conversation."); words != std::string::npos) note.erase(0, words + 1);
    // A step that worked but has something to say gets a plus, which keeps it apart from a plain
    // "ok" and from a failure.
    notes.push_back(FlagOf(step, "ok") && note.empty() ? "ok" : (FlagOf(step, "ok") ? "+" : "-") + note);
  }
  return notes;
}

}  // namespace

TEST(PlayThroughTest, PlaysALessonAsItsMakerWould) {
  Visitor jonas("jonas");
  const QueltCharacter* ada = MeetAda(jonas);
  ASSERT_TRUE(ada);
  const std::string mars = IdOf("Dark red ball"), stand = SpotOf("Mars"), other = SpotOf("Jupiter"),
                    plate = IdOf("Plate");
  const std::string bell = IdOf("Bell");
  // A place 1.5 in front of Ada, in the direction she faces.
  const Vector3 before = ada->node().position() + ada->node().rotation() * Forward * 1.5f;

  // The steps build on each other. The ball is taken once and then again while held; the wrong
  // spot refuses it, which leaves it in the hand for the right spot, and after that there is
  // nothing left to put. Mistakes follow at the end, as a step that fails must not stop the ones
  // behind it.
  const Json answer = Play(jonas, {At(before),
                                   {{"do", "use"}, {"id", bell}},
                                   {{"do", "wait"}, {"secs", 17}},
                                   {{"do", "dialogue"}, {"pick", 7}},
                                   At(PlaceOf(plate) + Vector3{0, 0.2f, -1}),
                                   {{"do", "info"}, {"id", plate}},
                                   {{"do", "examine"}, {"id", plate}},
                                   {{"do", "take"}, {"id", mars}},
                                   {{"do", "take"}, {"id", mars}},
                                   {{"do", "put"}, {"spot", other}},
                                   {{"do", "put"}, {"spot", stand}},
                                   {{"do", "put"}, {"spot", stand}},
                                   {{"do", "click"}, {"id", plate}},
                                   "hello",
                                   {{"do", "Look"}},
                                   {{"do", "tp"}, {"pos", {1, 2}}}});
  EXPECT_EQ(
      Notes(answer),
      (std::vector<std::string>{
          "ok", "ok", "ok", "+steps of conversation.", "ok", "ok", "ok", "ok", "+Already in the hand.",
          "-The spot refused it.", "ok", "-Nothing in the hand to put.",
          "-Nothing listens to clicks on " + plate + ": no page has a click trigger on it, or the page is not running.",
          "-Unknown step \"Look\". Steps: tp, use, talk, click, take, put, quiz, dialogue, read, info, examine, "
          "wait, look.",
          "-tp needs pos [x, y, z]."}));
  // Counted from zero among the steps that were played, this is the click on the plate. It names
  // the page that is running, to help whoever wonders why nothing listened.
  EXPECT_EQ(answer["steps"][12]["running"], Json({"planets"}));
  // The bare "hello" gets no entry, yet it keeps its place in the numbering. "Look" is thus entry
  // 13 of the answer, while its "i" is 14, its place in the list as given.
  EXPECT_EQ(answer["steps"][13]["i"], 14) << "what is no step is passed over";
  EXPECT_EQ(answer["final"]["lists"][0]["done"], Json({"t.bell", "t.count"})) << "it counts";

  // The hand is free again, and Ada's note lies open.
  const std::string large = IdOf("Large brown ball"), tomato = IdOf("Bright red ball"), note = DocReader::Showing();
  // The hand holds one thing. Taking the second ball sends the first to the bag, so the third take
  // brings it out from there. The lock is used although its prompt did not show, and the note has
  // to say so, since a person in that place could not have done it.
  const Json more = Play(jonas, {{{"do", "read"}, {"doc", note}, {"secs", 60}},
                                 {{"do", "take"}, {"id", large}},
                                 {{"do", "take"}, {"id", tomato}},
                                 {{"do", "take"}, {"id", large}},
                                 {{"do", "use"}, {"id", IdOf("Lock")}}});
  EXPECT_EQ(Notes(more),
            (std::vector<std::string>{
                "+Read 100%.", "ok", "ok", "+Taken out of the bag.",
                "+Its prompt did not show from where the step stood, turned toward it (too far, hidden, or "
                "not allowed for this person); it was used directly."}));

  // The list of quizzes is dropped and read anew, and must have arrived before its first entry is
  // used.
  QueltQuizzes::LoadMine().Forget();
  ASSERT_TRUE(jonas.Until(&QueltQuizzes::MineRead));
  const auto launched = QueltQuizzes::Launch(QueltQuizzes::Mine().front().id);
  const Json quiz = Play(jonas, {{{"do", "quiz"}, {"wait", 90}}});
  EXPECT_EQ(Notes(quiz), std::vector<std::string>{"+The visitors ask: 5 of 6 right, score 50."});
  // The play-through also has to close the quiz when it is through.
  EXPECT_FALSE(QuizPlayer::IsOpen());

  // A live quiz goes on when its host says so, and the next question may take a while.
  const auto live = QueltQuizzes::Launch(QueltQuizzes::Mine().front().id, {.live = true});
  // The launch must be done first, as its result holds the run that the host moves on below.
  ASSERT_TRUE(jonas.Until([&] { return live.Done(); }));
  // Started without waiting, because this test plays the host at the same time.
  const Task<Json> followed = QueltMcpPlayTest::Run({{{"do", "quiz"}}}, {});
  // Every five seconds the host moves on, for up to 60 rounds or 300 seconds. Whether the visitor
  // is through is asked again before that, so that a finished quiz is not pushed further.
  for (int step = 0; step < 60 && !followed.Done(); ++step) {
    jonas.Run(5);
    if (!followed.Done()) QueltQuizzes::Advance(live.Result()->run);
  }
  ASSERT_TRUE(followed.Done());
  EXPECT_EQ(Notes(followed.Result()), std::vector<std::string>{"+The visitors ask: 5 of 6 right, score 50."});

  Quelt::Editing::EditSession& editing = QueltEditPresenter::Ensure().Session();
  // The first step is over within the second that follows. The long wait is then cut short when
  // editing begins, and must end within 0.2 seconds instead of 60.
  const Task<Json> edited = QueltMcpPlayTest::Run({{{"do", "dialogue"}}, {{"do", "wait"}, {"secs", 60}}}, {});
  jonas.Run(1);
  editing.SetEditing(true);
  jonas.Run(0.2);
  ASSERT_TRUE(edited.Done());
  EXPECT_EQ(Notes(edited.Result()),
            (std::vector<std::string>{"+steps of conversation.", "-The person has begun to edit the scene."}));
  // While editing goes on, a new play-through is refused with an error, even one without steps.
  EXPECT_TRUE(TextOf(Play(jonas, Json::array()), "error").starts_with("The person is editing the scene"));
  // No frame is run between this call and the check, so the refusal has to come at once.
  const Task<Json> inVain = AgentConsent::Play({{"agent", "Helper"}});
  EXPECT_TRUE(inVain.Done()) << "nobody is asked for what can't be done";
  editing.SetEditing(false);
  jonas.Run(0.5);

  // Nobody is moved about after they have left.
  const Task<Json> left = QueltMcpPlayTest::Run({{{"do", "wait"}, {"secs", 60}}, {{"do", "look"}}}, {});
  // A second play-through is turned away and leaves the first one running, which the next lines
  // rely on.
  EXPECT_EQ(TextOf(Play(jonas, Json::array()), "error"), "A play-through is already running.");
  ASSERT_TRUE(jonas.GoHome());
  ASSERT_TRUE(left.Done());
  EXPECT_EQ(TextOf(left.Result(), "ended"), "The person left the scene.");
  // The wait that was broken off has an entry, but the look behind it was not begun and has none.
  EXPECT_EQ(PartOf(left.Result(), "steps").size(), 1u);
}

// The play-through answers quizzes with what their data says is right, and it counts.
TEST(PlayThroughTest, IsNotForLearners) {
  Visitor jonas("jonas");
  jonas.Row(jonas.FindScene("What comes first")).startOnlineDirectly();
  ASSERT_TRUE(jonas.Arrive());
  ASSERT_TRUE(jonas.Appear());
  EXPECT_EQ(TextOf(Play(jonas, {{{"do", "look"}}}), "error"),
            "Only someone who may edit the scene can have it played.");
  // The first refusal came from the play-through itself. This one goes the way an outside agent
  // would take.
  const Json asked = OutsideAgent(jonas).Use("play", {{"steps", {{{"do", "look"}}}}});
  EXPECT_FALSE(TextOf(asked, "error").empty()) << "the service refuses it as well: " << asked;
}

// Plays both sides: the agent asks for a lesson, and in the meantime the person agrees to it and
// later stops it.
TEST(PlayThroughTest, AsksFirstAndEndsWithAStop) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Appear());
  ASSERT_TRUE(mila.Until([] { return QueltMcpLink::CanStop(); }, 20));
  OutsideAgent agent(mila);
  QueltMcpKeysPanel::Close();
  const std::string globe = IdOf("Globe");
  // Counts how far the person has come: 0 until the question is confirmed, 1 until the stop is
  // pressed, 2 after that. Without it a later call could press the same button again.
  int stage = 0;
  // Called again and again while the agent waits for its answer, so it must do nothing when
  // neither moment has come.
  agent.meanwhile = [&] {
    if (stage == 0 && Quelt::UI::QueltPopup::IsOpen()) {
      mila.Run(1.2);
      mila.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
      ++stage;
    } else if (stage == 1 && DocReader::IsOpen()) {
      mila.Run(1);
      mila.stage.Click("QueltMcpChipCanvas/Chip/Row/mcp.chip.stop");
      ++stage;
    }
  };
  // Reading for 60 seconds leaves ample time for the stop. The click behind it must not happen, so
  // five steps yield four notes. An answer with "waiting" in it is not the last one, and its
  // number is used to ask again.
  Json answer = agent.Use("play", {{"steps",
                                    {At(PlaceOf(globe) + Vector3{-1, -0.3f, 0}),
                                     {{"do", "click"}, {"id", globe}},
                                     {{"do", "info"}, {"id", globe}},
                                     {{"do", "read"}, {"doc", "pdf:1"}, {"secs", 60}},
                                     {{"do", "click"}, {"id", globe}}}}});
  while (answer.contains("waiting")) answer = agent.Use("answer", {{"number", answer["waiting"]}});
  EXPECT_EQ(Notes(answer), (std::vector<std::string>{"ok", "ok", "ok", "+Read 0%."}));
  EXPECT_EQ(TextOf(answer, "ended"), "Somebody has stopped the agents here.");
  // Stopping also puts away the document that the play-through had opened.
  EXPECT_FALSE(DocReader::IsOpen());
}

// Those that leave the question open are number, sliders and the like: nothing in their data is an answer.
TEST(PlayThroughTest, FindsAnswersInTheQuestions) {
  Stage stage(StartQuelt);
  for (const char* type : {"single", "multi", "truefalse", "order", "sort", "table", "words"}) {
    QuizItem question;
    question.type = type;
    question.data =
        PartOf(ReadJson(Assets::Read("questions/" + std::string(type) + ".json").value()).OrDefault(), "data");
    const IQuestionType* kind = QuestionTypes::Get(type);
    const Json answer = QueltMcpPlayTest::BestAnswer(question, kind);
    // The type's own grading decides, so the answer must have the form the type expects and also
    // be right.
    EXPECT_TRUE(kind->Grade(question, answer).right) << type << " " << answer;
  }
  QuizItem question;
  question.type = "text";
  question.data = {{"accepted", {{"en", "sea / ocean"}, {"fr", "mer"}}}};
  // One entry may hold several wordings between slashes. A single one is given, not the whole "sea
  // / ocean".
  EXPECT_EQ(QueltMcpPlayTest::BestAnswer(question, QuestionTypes::Get("text")), "sea");
  question.type = "poll";
  question.data = {{"choices", {{{"id", "b"}}, {{"id", "a"}}}}};
  // A poll has no right answer, so the choice listed first is taken: b, although a comes first in
  // the alphabet.
  EXPECT_EQ(QueltMcpPlayTest::BestAnswer(question, QuestionTypes::Get("poll")), "b");
  question.type = "gone";
  // Without a known type there still is an answer, so that the quiz can go on.
  EXPECT_EQ(QueltMcpPlayTest::BestAnswer(question, nullptr), "x");
}
