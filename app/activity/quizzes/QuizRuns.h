#pragma once
#include <functional>

#include "app/activity/quizzes/QuizAttempt.h"
#include "app/network/hub/RoomEntries.h"
#include "base/PerRoom.h"
#include "base/Underway.h"

namespace Quelt::Creator {

// The quiz runs of the room, and what the room keeps of them: how many gave which answer, the points of a live run, how
// far everybody is. Outside a room this device keeps it.
class QuizRuns {
 public:
  static constexpr const char *RunKey = "qz.", *CountsKey = "qz.c.",
                              *ScoresKey = "qz.s.",         // of the room, with the run
                                  *DecisionsKey = "qz.d.";  // the same: what hosts decided about written answers
  static constexpr const char *ProgressKey = "qz.p.", *KeptKey = "qz.k.",  // of a player, with the run; their attempt
                                                          *ResultKey = "qz.r.";  // of a player, with the quiz

  static const std::vector<QuizRunState>& All();  // in the order in which they were started, also those that are over
  static const QuizRunState* Find(std::string_view run);
  static std::vector<QuizRunState> Ended();  // of the session before, as long as somebody is away who was in it
  static void Write(const QuizRunState& run, RoomTable others = {});  // where it is decided
  static void Remove(const std::vector<std::string>& runs);           // likewise, with all that belongs to them
  // A run is new or has changed. Before: none if it is new, or was there when one came.
  static inline PerRun<Event<const QuizRunState&, const QuizRunState*>> Changed;
  static inline PerRun<Event<>> CountsChanged;
  static inline PerRun<Event<const std::string&>> DecisionsChanged;  // of this run

  static const Json& CountsOf(std::string_view run, std::string_view question);  // by answer; "_n": how many in all
  struct Score {
    int32_t actor = 0;
    float points = 0;
  };
  static std::vector<Score> ScoresOf(std::string_view run);  // the best first
  static const Json& Read(const std::string& key);           // what the room has there; good until it changes

  // How far somebody is in a run.
  struct Progress {
    int answered = 0;
    bool done = false;
    std::optional<std::optional<bool>> left;
    int questions = 0;
    std::optional<std::optional<float>> score;
    int attempt = 1;
    std::string again;    // the run's own mark: a new one takes back that they left
    bool before = false;  // they have finished it already, and take it once more
    FIELDS(Named("i", answered), done, left, Named("n", questions), score, Named("a", attempt), Named("g", again),
           Named("b", before))
    bool HasFinished() const { return done || before; }
  };
  static std::optional<Progress> ProgressOf(const RoomPlayer* player, const std::string& run);
  static std::vector<RoomPlayer*> PeopleOf(const QuizRunState& run);  // who is here of those it is for
  // Whether all of them are as `is` says; not true of nobody. Outside a room, that is the person here.
  static bool IsTrueOfAll(const QuizRunState& run, const std::function<bool(const RoomPlayer*)>& is);
  // Of the runs of this quiz, the one that somebody is at or had last. Null: they had none.
  static const QuizRunState* LatestOf(const RoomPlayer* player, std::string_view quiz);
  // The quiz as it was when the run began. None as long as it can't be had.
  static Task<QuizAttempt::Quiz> Quiz(QuizRunState run);
  static QuizAttempt::Quiz Here(const QuizRunState& run);    // without waiting
  static QuizAttempt::Quiz ReadOnce(std::string_view quiz);  // the latest version that a run here had
  // For who decides: nothing as long as it is being read, which this begins. Then the quiz; null if it can't be had.
  static std::optional<QuizAttempt::Quiz> Ready(const QuizRunState& run);
  static void Boot();

 private:
  using Texts = RoomEntries<std::string>;
  static void Hear(const std::string& id, const Texts::Entry& before, const Texts::Entry& now);
  static void DropGone();
  static inline PerRun<Own<Texts>> texts_;
  static inline PerRun<std::vector<QuizRunState>> all_;
  static inline PerRoom<std::map<std::string, std::pair<std::string, Json>>> read_;
  static inline PerRun<std::map<std::string, QuizAttempt::Quiz>> quizzes_;
  static inline PerRun<Underway<QuizAttempt::Quiz>> reading_;
};

}  // namespace Quelt::Creator
