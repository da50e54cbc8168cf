#pragma once
#include <map>

#include "app/activity/quizzes/QuizAttempt.h"
#include "base/words/Dates.h"

namespace Quelt::Creator {

// What people did in a quiz, rebuilt from the events that the sessions have kept of it.
class QuizHistory {
 public:
  struct Event {
    Json all;
    Moment at;
    std::string type;
    const Json& data() const { return PartOf(all, "data"); }
    std::string q() const { return TextOf(data(), "q"); }
  };
  struct Attempt {
    std::string run, session, name, who;  // who: its name in the log
    std::optional<int64_t> user;          // none where nobody is named
    int64_t scene = 0;
    int number = 1;
    Moment first;
    const Event* finish = nullptr;
    std::vector<const Event*> answers;  // the oldest first
    // As it stands now: with what hosts have decided since, also after somebody had gone.
    std::optional<QuizResult> result;  // once they have finished
    float points = 0;                  // of their answers

    float Score() const;
    std::optional<float> Reachable() const;  // of one that was ended early
    int64_t Ms() const;
    QuizResult::Mark Mark() const;
  };
  struct Filter {
    int64_t scene = 0;    // 0: all
    std::string session;  // empty: all
    int days = 0;         // 0: all; 1: today
  };
  static constexpr std::array<int, 4> Periods{0, 1, 7, 30};

  std::vector<Event> events;  // the newest first
  Filter filter;
  std::map<int, QuizAttempt::Quiz> versions;  // of the quiz, as far as they are known

  static std::vector<Event> Read(const Json& page);
  bool Keeps(const Event& event) const;
  std::vector<Attempt> Attempts() const;  // of what the filter keeps; the newest first
  // What a host decided on an answer of this attempt; none if nobody had to, or has yet.
  const Event* Decision(const Attempt& attempt, const Event& answer) const [[clang::lifetimebound]];
  // As it stands now: a host's decision counts more than what was logged with the answer.
  std::optional<bool> Right(const Attempt& attempt, const Event& answer) const;
  float Points(const Attempt& attempt, const Event& answer) const;
  // The question as it was asked. None if its version can't be had.
  const QuizItem* Asked(const Event& event) const [[clang::lifetimebound]];
  // Whether an answer is one to this question: another one may have had its id before.
  bool IsOf(const Event& event, const QuizItem& question) const;

  std::vector<int64_t> Scenes() const;
  std::string SceneName(int64_t scene) const;
  std::vector<std::pair<std::string, Moment>> Sessions() const;  // the newest first, of the chosen scene
  static std::string Duration(int64_t ms);                       // "1:05", "1:02:05"

 private:
  void Count(Attempt& attempt) const;
};

}  // namespace Quelt::Creator
