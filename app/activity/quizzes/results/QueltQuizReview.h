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
  std::optional<std::string> hint;     // what hosts look for
  std::string who;                     // the learner's name
  int actor = 0;                       // theirs: the number that stays
  std::optional<std::string> attempt;  // its name in the session's log; none where nobody is named
  int64_t at = 0;                      // by the room's clock, in milliseconds
  FIELDS(id, run, quiz, q, question, text, hint, who, actor, attempt, at)
  bool operator==(const QuizReviewEntry&) const = default;
};

// Brings written answers to hosts. The room keeps each until one of them has decided, and then what they decided: so
// hosts who come later find the answers of learners who have left, and these hear of it when they come back.
class QueltQuizReview final : public Component {
 public:
  static constexpr const char *ToHosts = "quiz.review", *AskDecide = "quiz.reviewed",
                              *Prefix = "qw.";  // of the room's values, with the answer's id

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
  void HearKept(const std::string& id, bool isNew);
  void Collect();
  static void HearDecide(RoomPlayer* by, const Decision& decision);
  void HearDecisions(const std::string& run);
  void Apply(const std::string& id, const Decision& decision);
  static Own<QuizAttempt> AttemptOf(const Waiting& waiting);
  static void Accept(QuizAttempt& attempt, QuizAnswer& answer);
  static void Refuse(QuizAttempt& attempt, QuizAnswer& answer, const std::string& note);
  void HearInRoom(bool in);
  Task<> BringBack();

  std::vector<QuizReviewEntry> pending_;    // of the others, the oldest first
  std::set<std::string> decided_;           // here, of which the room hasn't heard yet
  std::map<std::string, Waiting> waiting_;  // answers of the person here
  static inline Only<QueltQuizReview> instance_;
};

}  // namespace Quelt::Creator
