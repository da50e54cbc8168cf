// A step of a play-through: to answer a quiz as well as its questions let one know.
#include "app/activity/objectives/ObjectivesHandCard.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

// Callers can loop over the result without a test: a missing key or another type gives an empty
// list. That list is static because a reference to it is returned.
const Json& ListOf(const Json& data, const char* key) {
  static const Json none = Json::array();
  const Json& list = PartOf(data, key);
  return list.is_array() ? list : none;
}

Json IdsOf(const Json& list) {
  Json ids = Json::array();
  for (const Json& one : list) ids.push_back(TextOf(one, "id"));
  return ids;
}

// Each cell of a table, filled with what belongs there.
Json TableOf(const Json& data) {
  const Json& columns = ListOf(data, "columns");
  Json cells = Json::object();
  for (const Json& row : ListOf(data, "rows")) {
    // The first column is left out unless firstFixed is false. Row r1 with columns a, b and c
    // gives r1:b and r1:c, each set to its own name.
    for (size_t i = FlagOf(data, "firstFixed", true) ? 1 : 0; i < columns.size(); ++i) {
      const std::string cell = AsText(row).value_or("") + ":" + TextOf(columns[i], "id");
      cells[cell] = cell;
    }
  }
  return cells;
}

// Each kind of question keeps other things. None of its answers are tried twice.
std::vector<Json> AnswersIn(const Json& data) {
  std::vector<Json> answers;
  const Json& choices = ListOf(data, "choices");
  Json right = Json::array();
  // Both forms are offered, for one answer and for several: choices a, b and c with b and c right
  // give a, b, c and then [b, c].
  for (const Json& choice : choices) {
    answers.push_back(TextOf(choice, "id"));
    if (FlagOf(choice, "right")) right.push_back(TextOf(choice, "id"));
  }
  if (!right.empty()) answers.push_back(std::move(right));
  // Added for any question, so the list is never empty and BestAnswer may call front().
  answers.insert(answers.end(), {Json(true), Json(false)});
  if (const Json& items = ListOf(data, "items"); !items.empty()) answers.push_back(IdsOf(items));
  if (const Json& cards = ListOf(data, "cards"); !cards.empty()) {
    Json groups = Json::object();
    for (const Json& card : cards) groups[TextOf(card, "id")] = TextOf(card, "group");
    answers.push_back(std::move(groups));
  }
  if (!ListOf(data, "rows").empty() && !ListOf(data, "columns").empty()) answers.push_back(TableOf(data));
  if (const Json& words = ListOf(data, "words"); !words.empty()) answers.push_back({{"found", IdsOf(words)}});
  if (const Json& accepted = PartOf(data, "accepted"); accepted.is_object()) {
    for (const Json& words : accepted) {
      const std::string text = AsText(words).value_or("");
      // Only what stands before the first slash is used: "Rome / Roma" gives Rome, and a text with
      // no slash is taken whole.
      std::string first = Text::Trim(text.substr(0, text.find('/')));
      if (!first.empty()) answers.emplace_back(std::move(first));
    }
  }
  return answers;
}

}  // namespace

Json QueltMcpPlayTest::BestAnswer(const QuizItem& question, const IQuestionType* type) {
  const std::vector<Json> answers = AnswersIn(question.data);
  if (type && type->Graded()) {
    const auto isRight = [&](const Json& answer) { return type->Grade(question, answer).right; };
    // The type itself judges each candidate in turn, so the order in AnswersIn decides which right
    // answer is given.
    if (const auto right = std::ranges::find_if(answers, isRight); right != answers.end()) return *right;
  }
  if (question.type == "text") return "A test answer written by the agent's play-through.";
  // An ungraded question takes the first candidate, such as the first choice. A graded one with no
  // right candidate, or one without a type, gets x.
  return type && !type->Graded() ? answers.front() : Json("x");
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Quiz(double wait) {
  constexpr double LongestWait = 120, OpensItself = 5;  // seconds
  constexpr int MostRounds = 200;
  const double begun = Clock::RealTime();
  double until = begun + std::clamp(wait, 0.0, LongestWait);
  while (!QueltQuizzes::Playing() || QueltQuizzes::Playing()->Over()) {
    // Tested before the card is opened: with a wait below 5 s the step gives up without opening
    // it.
    if (Clock::RealTime() >= until) co_return Outcome{false, "No quiz opened."};
    // The first quiz waits for a click of whoever makes the scene. Others are on their way by themselves.
    if (Clock::RealTime() >= begun + OpensItself && ObjectivesHandCard::Face().label == "objectives.open.quiz")
      ObjectivesHandCard::Open();
    co_await Seconds(0.5);
  }

  // Held on to for the rest of the step, since Playing() may give another attempt or none after a
  // wait.
  const Own<QuizAttempt> quiz(QueltQuizzes::Playing());
  using Step = QuizAttempt::Step;
  int right = 0, asked = 0, rounds = 0;
  until = Clock::RealTime() + LongestWait;
  while (!quiz->Over() && rounds < MostRounds && Clock::RealTime() < until) {
    const QuizItem* question = quiz->Item();
    // Idle turns don't count as rounds; the deadline limits them, and it starts again at 120 s
    // whenever there is something to do.
    if (quiz->Now() == Step::Waiting || !question) {  // for the host of a live run
      co_await Seconds(0.1);
      continue;
    }
    until = Clock::RealTime() + LongestWait;
    ++rounds;
    if (quiz->Now() == Step::Revealed) {
      quiz->Next();
    } else {
      quiz->Answer(BestAnswer(*question, QuestionTypes::Get(question->type)));
      ++asked;
      right += quiz->LastAnswer() && quiz->LastAnswer()->right;
      // A second try would get the same answer from BestAnswer, so it is skipped.
      if (quiz->Now() == Step::TryAgain) quiz->Skip();
    }
    co_await Seconds(0);
  }

  const std::string result = quiz->def->Name() + ": " + std::to_string(right) + " of " + std::to_string(asked) +
                             " right, score " + Numbers::Shortest(quiz->Score()) + ".";
  if (!quiz->Over()) co_return Outcome{false, result + " The quiz did not come to its end."};
  co_await Seconds(1);
  if (QuizPlayer::IsOpen()) QuizPlayer::Close();
  co_return Outcome{true, result};
}

}  // namespace Quelt::Mcp
