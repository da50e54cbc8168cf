#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// A written answer that waits for a host.
struct QuizReviewEntry {
  std::string id;
  std::optional<std::string> run;
  std::string quiz, q, question, text;
  std::optional<std::string> hint;  // what hosts look for
  std::string who;                  // the learner's name
  int actor = 0;
  std::optional<std::string> attempt;  // its name in the session's log; none where nobody is named
  FIELDS(id, run, quiz, q, question, text, hint, who, actor, attempt)
};

// Brings written answers to the hosts who are here. The learner's device offers an answer to each host who comes, until
// one has decided. The room keeps what they decide, so that it also reaches learners who come back after a while.
class QueltQuizReview final : public Component {
 public:
  static constexpr const char *ToHosts = "quiz.review", *AskDecide = "quiz.reviewed";

  // ---- hosts
  static const std::vector<QuizReviewEntry>& Pending();
  static size_t PendingOf(std::string_view run);
  static void Decide(const QuizReviewEntry& entry, bool accept, const std::string& note = {});
  static bool CanAskAgain(const QuizReviewEntry& entry);  // the learner is still at that quiz
  static inline PerRun<Event<>> Changed;
  static inline PerRun<Event<const QuizReviewEntry&>> Arrived;

  // ---- learners
  static void Send(QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer);
  static void Boot();

  void OnCreate() override;

 private:
  struct Decision {
    std::string id;
    std::optional<std::string> run;
    std::string quiz, q;
    std::optional<bool> accepted;
    std::optional<std::string> note;
    FIELDS(id, run, quiz, q, accepted, note)
  };
  struct Waiting {
    QuizReviewEntry entry;
    QuizAttempt::Quiz quiz;
    std::string attempt;  // its id
    size_t answer;        // its place
  };
  static void HearEntry(RoomPlayer* by, const QuizReviewEntry& entry);
  static void HearDecide(RoomPlayer* by, const Decision& decision);
  void HearDecisions(const std::string& run);
  void Apply(const std::string& id, const Decision& decision);
  static Own<QuizAttempt> AttemptOf(const Waiting& waiting);
  static void Accept(QuizAttempt& attempt, QuizAnswer& answer);
  static void Refuse(QuizAttempt& attempt, QuizAnswer& answer, const std::string& note);
  void HearInRoom(bool in);
  void HearArrived(RoomPlayer& player) { Offer(&player); }
  void HearRole(RoomPlayer* player, const std::string&) { Offer(player); }
  void Offer(RoomPlayer* host) const;
  Task<> BringBack();

  std::vector<QuizReviewEntry> pending_;
  std::map<std::string, Waiting> waiting_;  // answers of the person here
  static inline Only<QueltQuizReview> instance_;
};

}  // namespace Quelt::Creator
