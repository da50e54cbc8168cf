/*
 * Checks how a list of quiz events is folded into attempts with scores, times and marks, how an
 * answer is tied to the version of the question it was given to, and how a quiz is copied onto a
 * flat object in the scene. The event tests feed a shared history one event at a time through its
 * JSON reader and then ask it for attempts, points and decisions. Because new events go to the
 * front, the order of the calls decides which answer a review belongs to. The last test needs no
 * history: it plays a quiz whose pictures are held back behind a lock until the copy has been
 * looked at.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizScreenMirror.h"
#include "app/activity/quizzes/results/QuizHistory.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

struct Histories : testing::Test {
  Stage stage{StartQuelt};
  QuizHistory history;

  // Builds one event as JSON and sends it through QuizHistory::Read, so the tests cover the
  // parsing too. Events share the run "r_1", which leaves "who" to tell people apart. Data is
  // taken by value, so the fields added here stay out of the caller's object.
  void Add(const char* type, const char* who, const char* question, Json data = Json::object(), int version = 1) {
    data["who"] = who;
    data["q"] = question;
    data["qtype"] = "single";
    // Serves as event id and as seconds of the time: the first event gets 10, the second 11. Later
    // events are thus later in time, and the seconds stay valid for up to 50 events (10 to 59).
    const std::string number = std::to_string(10 + history.events.size());
    std::vector<QuizHistory::Event> read = QuizHistory::Read({{{"eid", number},
                                                               {"at", "2026-01-01T10:00:" + number + "Z"},
                                                               {"type", type},
                                                               {"run", "r_1"},
                                                               {"ver", version},
                                                               {"sceneId", 7},
                                                               {"data", data}}});
    // Newest first: events[0] is the event added last.
    history.events.insert(history.events.begin(), read[0]);
  }
};

// Nobody is named there; and yet twenty people are twenty.
TEST_F(Histories, TellAnonymousPeopleApartAndWhatAHostSaidToEach) {
  Add("answer", "a1", "q1", {{"points", 3}, {"ms", 1500}});
  Add("answer", "b2", "q1", {{"points", 0}, {"held", 5}, {"right", true}, {"review", "pending"}});
  Add("answer", "a1", "q2", {{"points", 4}, {"ms", 1000}});
  // This refusal comes before b2's second answer to q1, so it applies to the first one and leaves
  // the second undecided.
  Add("review", "b2", "q1", {{"accepted", false}});
  Add("answer", "b2", "q1", {{"points", 0}, {"held", 9}, {"right", true}, {"review", "pending"}});
  Add("finish", "b2", "", {{"score", 0}, {"total", 9}, {"passed", false}, {"needed", 60}, {"waiting", {{"q1", 9}}}});
  // The last finish still lists q1 as waiting with 9 points, so the mark is Waiting rather than a
  // failed quiz.
  EXPECT_EQ(history.Attempts()[0].Mark(), QuizResult::Mark::Waiting);
  Add("review", "b2", "q1", {{"accepted", true}});
  Add("finish", "b2", "", {{"score", 9}, {"total", 9}, {"passed", true}, {"needed", 60}});
  const std::vector<QuizHistory::Attempt> attempts = history.Attempts();
  ASSERT_EQ(attempts.size(), 2u);
  // The person with the newest events is expected first, which is b2. Within an attempt the
  // answers run the other way, oldest first.
  const QuizHistory::Attempt &b = attempts[0], &a = attempts[1];
  EXPECT_EQ(a.answers.size(), 2u);
  // 3 for q1 and 4 for q2. The time below adds up likewise: 1500 + 1000 = 2500 ms.
  EXPECT_EQ(a.Score(), 7);
  EXPECT_EQ(a.Ms(), 2500);
  // There is no finish event for a1, hence no mark.
  EXPECT_EQ(a.Mark(), QuizResult::Mark::None);
  EXPECT_EQ(b.Score(), 9);
  EXPECT_EQ(b.Mark(), QuizResult::Mark::Passed);
  ASSERT_EQ(b.answers.size(), 2u) << "the first one was refused";
  // The event itself says "right": true; the host's refusal overrides it.
  EXPECT_EQ(history.Right(b, *b.answers[0]), false);
  EXPECT_EQ(history.Points(b, *b.answers[0]), 0);
  EXPECT_EQ(history.Right(b, *b.answers[1]), true);
  EXPECT_EQ(history.Points(b, *b.answers[1]), 9);
  EXPECT_FALSE(history.Decision(a, *a.answers[0]));
}

// The learner had gone when a host read the answers: one waited for its points, the other had them.
TEST_F(Histories, CountWhatWasDecidedAfterSomebodyHadGone) {
  Add("answer", "a1", "q1", {{"points", 0}, {"held", 6}, {"right", true}, {"review", "pending"}});
  Add("answer", "a1", "q2", {{"points", 4}, {"right", true}, {"review", "pending"}});
  // The score of 4 already contains the points of q2, which nobody has read yet, while the 6 for
  // q1 are still outside it.
  Add("finish", "a1", "",
      {{"score", 4},
       {"total", 10},
       {"passed", false},
       {"needed", 60},
       {"waiting", {{"q1", 6}}},
       {"unread", {{"q2", 4}}}});
  // Accepting adds the held points: 4 + 6 = 10.
  Add("review", "a1", "q1", {{"accepted", true}});
  EXPECT_EQ(history.Attempts()[0].Score(), 10);
  // Refusing takes back what was already counted: 10 - 4 = 6. That is 60 percent of 10, just the
  // 60 needed, so the attempt passes although its finish event said otherwise.
  Add("review", "a1", "q2", {{"accepted", false}});
  const QuizHistory::Attempt attempt = history.Attempts()[0];
  EXPECT_EQ(attempt.Score(), 6);
  EXPECT_EQ(attempt.Mark(), QuizResult::Mark::Passed);
  EXPECT_EQ(history.Points(attempt, *attempt.answers[1]), 0);
}

TEST_F(Histories, KeepAnswersToADeletedQuestionFromTheOneThatHasItsIdNow) {
  // Both drafts are made in the same way, so their first items share the id "q1"; the wording sets
  // them apart.
  QuizDef before = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  before.items[0].text.Set("en", "How far is Mars?");
  QuizDef now = QuizLibrary::Blank("Planets", QuizDef::Graded, "en");
  now.items[0].text.Set("en", "How large is Neptune?");
  now.items[0].data["choices"][0]["text"] = "Large";
  history.versions = {{1, std::make_shared<QuizDef>(before)}, {2, std::make_shared<QuizDef>(now)}};
  Add("answer", "a1", "q1");
  Add("answer", "b2", "q1", Json::object(), 2);
  // The version 2 answer was added last and is therefore events[0]; events[1] was given to version
  // 1.
  EXPECT_TRUE(history.IsOf(history.events[0], now.items[0]));
  EXPECT_FALSE(history.IsOf(history.events[1], now.items[0]));
  EXPECT_EQ(history.Asked(history.events[1])->text.In("en"), "How far is Mars?");
}

TEST_F(Histories, FindTheFlatFaceOfAScreen) {
  const struct {
    Vector3 size;
    bool flat;
  } cases[] = {
      {{2, 1, 0.03f}, true}, {{1, 1, 0.03f}, false}, {{0.5f, 0.07f, 0.001f}, false}, {{0.02f, 0.8f, 1.4f}, true}};
  Node& board = stage.Add("Board");
  for (const auto& [size, flat] : cases) {
    // The box is centred on the node's origin. The last case is thin along x instead of z, so the
    // face has to be found whichever axis is the thin one.
    const auto face = QuizScreenMirror::FaceOf(board, {size * -0.5f, size * 0.5f});
    ASSERT_EQ(face.has_value(), flat) << size.x << " " << size.y << " " << size.z;
    if (face) EXPECT_EQ(face->up, Up);
  }
}

// The copy on a board is made before the pictures of the answers have come.
TEST(QuizScreens, ShowPicturesOnceTheyCome) {
  // The web's handler waits for the same mutex, so no picture is delivered while the test holds
  // it. Both are declared before the web because the handler refers to the gate.
  std::mutex gate;
  std::unique_lock hold(gate);
  SmallWeb web{[&](const HttpRequest&) -> HttpResponse {
    const std::lock_guard wait(gate);
    const std::vector<uint8_t> file = Pixels(8, 8).EncodePng();
    return {.type = "image/png", .body = {file.begin(), file.end()}};
  }};
  Stage stage{StartQuelt};
  Node& board = stage.Add("Board");
  board.SetLocalScale({2, 1, 0.01f});
  board.Add<MeshRenderer>().SetMesh(Mesh::Box());
  WorldPointerListener::Acquire(board).UseFromPrompt();
  QuizDef quiz;
  QuizItem item = QuizLibrary::NewQuestion(quiz, "picture", "s1");
  item.id = "q1";
  item.data["choices"] = {{{"id", "a"}, {"picture", web.Link("/a.png")}},
                          {{"id", "b"}, {"picture", web.Link("/b.png")}}};
  quiz.items.push_back(std::move(item));
  const auto attempt = Make<QuizAttempt>(std::make_shared<QuizDef>(quiz), std::nullopt, true, "en", 1);
  attempt->Begin();
  QuizPlayer::Show(*attempt);
  stage.Run(0.5);
  // Counts pictures by the 8 by 8 size of the served file, so an image with no sprite or one of
  // another size doesn't count.
  const auto shown = [&](const char* where) {
    size_t pictures = 0;
    for (const Image* image : stage.Find(where).AllBelow<Image>())
      pictures += image->node().name == "Picture" && image->sprite() && image->sprite()->size() == Vector2{8, 8};
    return pictures;
  };
  EXPECT_EQ(shown("QueltQuizScreenMirror"), 0u);
  hold.unlock();
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return shown("QueltQuizCard") == 2; }));
  // The mirror is a copy of the card and gets one more frame to follow it.
  stage.Frame();
  EXPECT_EQ(shown("QueltQuizScreenMirror"), 2u);
  QuizPlayer::Close();
}

}  // namespace
