#pragma once
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizRuns.h"

namespace Quelt::Creator {

// How a quiz is started.
struct LaunchOptions {
  std::optional<std::vector<int32_t>> to;  // for whom, by number in the room; none: for everyone
  std::optional<std::string> role;         // or for this role
  bool live = false;                       // all answer the same question at the same time
  bool goesOn = false;                     // live: it moves on by itself until somebody leads it
  bool led = false;                        // for everyone but who starts it
  bool forTask = false;                    // for the player here alone, as one of their tasks asks for it
  bool byScript = false;                   // nobody gets it more often than its makers allow
  std::optional<std::string> board;
  bool lateJoin = true, record = true, showScore = true, leaderboard = true, speed = false, percentages = true,
       sounds = true;
};

// Starts quizzes for the people in a room, and tells how they do. A quiz that is started runs until somebody ends it;
// each person answers it on their own device.
//
//   std::optional<QuizRunState> run = co_await QueltQuizzes::Launch("q_7g3k", {.live = true});
//   while (run && !QueltQuizzes::EveryoneEnded(run->run)) co_await NextFrame();
class QueltQuizzes : public QuizLibrary {
 public:
  using Player = const RoomPlayer*;

  // ---- runs
  // Starts a quiz by its id or name for scripts. None if there is no such quiz, or it isn't finished. Learners get the
  // saved version, so a start waits until it is saved.
  static Task<std::optional<QuizRunState>> Launch(std::string nameOrId, LaunchOptions options = {});
  static std::vector<QuizRunState> Runs(bool endedToo = false);
  static const QuizRunState* State(std::string_view run) { return QuizRuns::Find(run); }
  static bool IsOpen(std::string_view run) { return State(run) && !State(run)->Over(); }
  static Quiz Known(const std::string& id);  // at once: one's own, or one that was read for a run
  // A live run: to "reveal", "board" or "next"; without a target, to what comes by itself.
  static void Advance(const std::string& run, std::string target = {});
  static std::string NextStep(const QuizRunState& run);
  static void Stop(const std::string& run);  // for everyone
  static void StopFor(const std::string& run, const std::vector<RoomPlayer*>& players);

  // ---- the person here
  static QuizAttempt* Playing();  // also when it has just ended, until its card closes
  static void Preview(const QuizDef& quiz, const std::string& item, const std::string& language);
  static void TryAgain();  // the quiz that has just ended
  // Opens a quiz that they have and haven't finished: they go on where they left it. False: there is none.
  static bool GoOn(std::string_view quiz);
  static const QuizRunState* LeftOpen();  // one that they have left, and can go on with
  static std::string PlayerLanguage(const QuizDef& quiz);
  static int TimesFinished(const std::string& quiz);
  static bool MayTake(const std::string& quiz);  // they have an attempt left

  // ---- how people do. No player means oneself.
  static std::optional<QuizResult> ResultOf(const std::string& quiz, Player player = nullptr);  // the one that stands
  static int TimesTaken(Player player, const std::string& quiz);     // to its end, at whatever device
  static bool HasHadEnough(Player player, const QuizRunState& run);  // they may not take it again
  static bool HasFinished(Player player, const std::string& run);
  static bool HasLeft(Player player, const std::string& run);  // before the end
  static bool EveryoneFinished(const std::string& run);
  static bool EveryoneEnded(const std::string& run);  // finished or left; also true of a run that is over
  static bool EveryoneLeft(const std::string& run);
  static int FinishedCount(const std::string& quiz);

  // ---- news of the person here; previews too, which say so
  static inline PerRun<Event<QuizAttempt&, const QuizItem&>> QuestionShown;
  static inline PerRun<Event<QuizAttempt&, const QuizItem&, const QuizAnswer&>> Answered;  // for good
  static inline PerRun<Event<QuizAttempt&, const QuizItem&, const QuizAnswer&>> Reviewed;  // by a host, for good
  // A host doesn't accept an answer that had its points at once. It still has them.
  static inline PerRun<Event<QuizAttempt&, const QuizItem&, const QuizAnswer&>> Refused;
  static inline PerRun<Event<QuizAttempt&, const QuizResult&>> Finished;
  // ---- news of the room. The first two are told where it was done, the last on every device, once for each run.
  static inline PerRun<Event<const QuizRunState&>> Launched, Stopped, AllFinished;
};

}  // namespace Quelt::Creator
