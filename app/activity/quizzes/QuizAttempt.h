#pragma once
#include <map>

#include "app/activity/questions/QuizDef.h"
#include "app/activity/quizzes/QuizRunState.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "base/Random.h"

namespace Quelt::Creator {

// What somebody answered when a question was asked. One that is asked again gets another record.
struct QuizAnswer {
  static constexpr const char *Pending = "pending", *Unreviewed = "unreviewed", *Accepted = "accepted",
                              *Refused = "refused";  // review
  std::string q;
  Json answer;         // in the form of the question's type; null without one
  bool right = false;  // also when there is nothing to be right about
  float points = 0, fraction = 0;
  int tries = 0, ms = 0;
  bool skipped = false;
  std::optional<std::string> review;  // whether a host has read it; null: no host has to
  float held = 0;                     // points that wait for that
  FIELDS(q, answer, right, points, fraction, tries, ms, skipped, review, held)
};

// How somebody did. It says by itself whether that is enough: cards, boards, results and files all ask it.
struct QuizResult {
  enum class Mark : uint8_t { None, Passed, Waiting, NotPassed };  // none: nobody has to pass it
  std::string quiz;
  int version = 0;
  std::optional<std::string> run;
  int attempt = 0;
  double score = 0;
  float total = 0;
  int percent = 0;
  bool passed = false;
  int right = 0, asked = 0, ms = 0;
  std::vector<QuizAnswer> answers;
  int needed = 0;                        // percent to pass; 0: everybody does
  std::map<std::string, float> waiting;  // points that wait for a host, by question
  std::map<std::string, float> unread;   // points that a host may still take back, by question
  FIELDS(quiz, version, run, attempt, score, total, percent, passed, right, asked, ms, answers, needed, waiting, unread)

  void SetScore(double points);  // with what follows from it
  float Held() const;
  void Decide(const std::string& question, bool accepted);  // a host has read the answer
  Mark Verdict() const;
  bool IsEnough() const { return Verdict() == Mark::None || Verdict() == Mark::Passed; }
};

// One person's way through a quiz, on their own device. Asks the questions, grades the answers, and says how it went.
// It draws and sends nothing; whoever does listens to its events.
class QuizAttempt final : public Object {
 public:
  using Quiz = std::shared_ptr<const QuizDef>;
  enum class Step { Asking, TryAgain, Revealed, Waiting, Finished };  // waiting: for the next question of a live run
  static constexpr int MostPasses = 3;                                // links can't ask a question more often

  // Everything that is needed to go on with it after a restart.
  struct Kept {
    std::string id, quiz, run, language;
    int version = 0, attempt = 1;
    Step step = Step::Asking;
    bool stopped = false, left = false;
    std::string current;
    int index = -1;  // its place in the plan
    std::vector<std::string> plan;
    std::vector<QuizAnswer> answers;
    std::map<std::string, int> passes;
    std::map<std::string, std::vector<std::string>> orders;
    Json view = Json::object();
    double started = 0, shown = 0;  // seconds since 1970
    FIELDS(id, quiz, run, language, version, attempt, step, stopped, left, current, index, plan, answers, passes,
           orders, view, started, shown)
  };

  QuizAttempt(Quiz quiz, std::optional<QuizRunState> run, bool preview, std::string language, int number);
  QuizAttempt(Quiz quiz, QuizRunState run, const Kept& kept);
  Kept Keep() const;

  const Quiz def;
  std::optional<QuizRunState> run;  // none in a preview
  const bool preview;
  const std::string language;
  const int attempt;  // 1 for the first
  std::string id;     // nobody can guess it
  std::vector<QuizAnswer> answers;
  std::vector<std::string> plan;    // the questions in their order
  std::shared_ptr<Json> viewState;  // what the view of the question keeps, while it is asked
  bool Stopped = false;             // it ended before the last question

  Event<> Changed;
  Event<const QuizItem&> Shown;
  Event<const QuizItem&, QuizAnswer&> Answered;  // for good, not before another try
  Event<const QuizResult&> Finished;
  Event<> LeftEarly;

  Step Now() const { return step_; }
  bool Over() const { return step_ == Step::Finished; }
  bool Left() const { return left_; }
  const std::string& Current() const { return current_; }
  const QuizItem* Item() const { return def->Item(current_); }
  int Number() const { return index_ + 1; }  // of the question in the plan, from 1; 0 if it isn't planned
  bool IsLast() const { return std::cmp_equal(Number(), plan.size()); }
  int Pass() const;  // how many times it has been shown
  QuizAnswer* LastAnswer();
  const QuizAnswer* LastAnswer() const { return const_cast<QuizAttempt*>(this)->LastAnswer(); }
  QuizAnswer* AnswerTo(std::string_view question);  // the last one
  QuizItem AsSeen(QuizItem item) const;             // its choices in the order in which they stood on the card
  float Score() const;
  float Total() const { return total_; }
  float Held() const;  // points that wait for a host
  // What could be earned. Of one that was ended early, only what was asked counts: "20 / 60" beside two right answers
  // of two would puzzle.
  float Reachable() const;
  bool Live() const { return run && run->live; }
  bool ShowsFeedback() const;
  double ShownAt() const { return shownAt_; }  // real time
  double StartedAt() const { return startedAt_; }
  bool IsGraded(const QuizItem& item) const;
  QuizResult Result() const;
  // Names for the log and for hosts who read answers. Neither tells the other, so that nobody learns there whose an
  // anonymous attempt is.
  std::string LogName() const { return id.substr(0, 8); }
  std::string ReviewName(const QuizAnswer& answer) const;

  void Begin();
  void Answer(Json answer, bool skipped = false);
  void Skip() { Answer(Json(), true); }
  void Next();
  void Jump(const std::string& item);
  void Follow(const QuizRunState& now);  // a live run
  void AskRedo(const std::string& item);
  void Finish();
  void Leave();  // until they go on
  void GoOn() { left_ = false; }
  void Rescore();  // points have changed

  static std::vector<std::string> Plan(const QuizDef& quiz, Random& random);
  // The points of a final answer. The deciding device of a live run works them out again.
  static float PointsOf(const QuizDef& quiz, const QuizItem& item, const Json& answer, int tries,
                        const QuizRunState* run, double seconds);
  static inline PerRun<AnyOf<>> HasReviewer;  // somebody is there who reads answers

 private:
  void Show(const std::string& item);
  void Reveal();
  bool TooLate() const;
  QuizAnswer& RecordFor(const QuizItem& item);
  bool MayTryAgain(const QuizItem& item, const QuizAnswer& record) const;
  void NoteTry(const QuizItem& item, const Json& answer);
  void GivePoints(const QuizItem& item, QuizAnswer& record) const;
  std::optional<std::string> NextOf(const QuizAnswer* record) const;
  std::optional<std::string> FollowingInPlan() const;
  int PlaceOf(const std::string& item) const;
  bool Holds(const QuizCondition& condition, const QuizAnswer* record) const;
  int PassesOf(const std::string& item) const;

  Step step_ = Step::Asking;
  bool left_ = false;
  std::string current_;
  int index_ = -1;  // of the question in the plan, which may ask one twice
  float total_ = 0;
  double startedAt_, shownAt_;
  std::map<std::string, int> passes_;
  std::map<std::string, std::vector<std::string>> orders_;  // of the choices, by question
  Random random_;
};

}  // namespace Quelt::Creator
