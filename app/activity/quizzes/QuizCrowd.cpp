/*
 * Sends made-up answers to the questions of live runs. HearRun notes each new question and wakes
 * the component; OnFrame then lets one guest after another answer at uneven intervals, until
 * AnswerNext finds nothing left to do and puts it to rest. The answers go out as the same message
 * that people's programs send, so the desk grades and counts them alike.
 */
#include "app/activity/quizzes/QuizCrowd.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/people/arriving/Strollers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/RoomClient.h"

namespace Quelt::Creator {

namespace {
constexpr float Knows = 0.65f;                   // how often one of them is right
constexpr float FirstAfter = 2, Between = 1.2f;  // seconds
constexpr uint8_t RequestCode = 70;
}  // namespace

void QuizCrowd::Boot() {
  if (Strollers::Wanted > 0) Scenes::Kept().Add("QueltQuizCrowd").Add<QuizCrowd>();
}

void QuizCrowd::OnCreate() { QuizRuns::Changed->Listen(this, &QuizCrowd::HearRun); }

void QuizCrowd::HearRun(const QuizRunState& run, const QuizRunState*) {
  // A run also changes during a question. Only another run or index starts the count again, so
  // nobody answers twice.
  if (!run.live || run.phase != QuizRunState::Question || (run.run == run_ && run.index == index_)) return;
  run_ = run.run;
  index_ = run.index;
  answered_ = 0;
  nextAt_ = Clock::RealTime() + FirstAfter;
  Wake();
}

Json QuizCrowd::AnswerTo(const QuizItem& item) {
  Random& random = Random::Shared();
  const bool knows = random.Unit() < Knows;
  // If the right answer is false, knowing gives false and not knowing gives true.
  if (item.type == "truefalse") return FlagOf(item.data, "answer") == knows;
  if (item.type == "number")
    return NumberOf(item.data, "value") + (knows ? 0 : static_cast<float>(random.Whole(5, 40)));
  std::vector<std::string> right, wrong;
  for (const QuizWord& word : QuestionTypes::Words(item.data, "choices"))
    (word.right ? right : wrong).push_back(word.Id());
  // Either all the right choices or all the wrong ones.
  if (item.type == "multi") return knows || wrong.empty() ? Json(right) : Json(wrong);
  // Falls back on the other list if the wanted one is empty; without any choices the answer is
  // null.
  const std::vector<std::string>& from = (knows && !right.empty()) || wrong.empty() ? right : wrong;
  return from.empty() ? Json() : Json(from[static_cast<size_t>(random.Below(static_cast<int>(from.size())))]);
}

void QuizCrowd::AnswerNext() {
  const QuizRunState* run = QuizRuns::Find(run_);
  const QuizAttempt::Quiz quiz = run ? QuizRuns::Here(*run) : nullptr;
  const QuizItem* item = quiz ? quiz->Item(run->Item()) : nullptr;
  const std::vector<RoomClient*> clients = Strollers::Clients();
  // Rests until HearRun wakes it for another question.
  if (!item || run->phase != QuizRunState::Question || answered_ >= clients.size()) return Rest();
  // Of 20000 ms with 15000 left, 5000 were taken.
  const auto ms = static_cast<int>(run->durationMs - run->Left());
  const QuizDesk::Given given{.run = run_, .q = item->id, .answer = AnswerTo(*item), .ms = ms};
  clients[answered_++]->post.Raise(RequestCode, RoomList{QuizDesk::SayAnswer, Record::Write(given)},
                                   Protocol::To::Master);
}

void QuizCrowd::OnFrame() {
  if (Clock::RealTime() < nextAt_) return;
  nextAt_ = Clock::RealTime() + Random::Shared().Between(0.1f, Between);
  AnswerNext();
}

}  // namespace Quelt::Creator
