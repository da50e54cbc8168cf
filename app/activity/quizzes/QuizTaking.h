#pragma once
#include <set>

#include "app/activity/quizzes/QuizRuns.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Brings the person here into the quizzes that are for them: opens one after another, goes on with one after a restart,
// follows the room, and tells it and the session's log how they do.
class QuizTaking final : public Component {
 public:
  static QuizAttempt* Now();  // also when it has just ended, until its card closes
  static void Start(const Own<QuizAttempt>& attempt);
  static void Closed();                             // the card
  static bool GoOn(std::string_view quiz);          // see QueltQuizzes
  static void Publish(const QuizAttempt& attempt);  // how far it is, for others to see
  static void PublishResult(const QuizDef& quiz);   // the one that stands
  static void Boot();

  void OnCreate() override;

 private:
  void HearRun(const QuizRunState& run, const QuizRunState* before);
  void HearInRoom(bool in);
  void HearForget();
  void HearRole(RoomPlayer* player, const std::string&);
  static void HearStop(RoomPlayer*, const std::string& run);
  const QuizRunState* Next() const;
  void Look();
  void Ask(const std::string& run);  // for one that was left, too
  Task<> Prepare(QuizRunState run);
  void Open(const std::string& run, const QuizAttempt::Quiz& quiz);
  void Listen(QuizAttempt& attempt);
  void OnAnswered(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer);
  void OnFinished(QuizAttempt& attempt, const QuizResult& result);
  void OnLeft(QuizAttempt& attempt);

  static inline Only<QuizTaking> instance_;
  Own<QuizAttempt> now_;
  std::set<std::string> passed_;  // runs that don't open by themselves any more
  std::set<std::string> early_;   // that were there when one came
  std::set<std::string> told_;    // that there is another one to come
  std::set<std::string> same_;    // that came while they were at the same quiz: it counts for these, too
  std::string waiting_;           // the run that opens as soon as the screen is free
  bool here_ = false;             // in a room, whose runs are known
};

}  // namespace Quelt::Creator
