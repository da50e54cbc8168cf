#pragma once
#include "app/activity/scoring/QueltScore.h"
#include "app/network/hub/ForPeople.h"

namespace Quelt::Creator {

// Pictures of one's scores that move: on the screen, or beside a character. Which of them somebody sees is a value of
// theirs, which their own device writes. While a learner is still choosing an answer, they can show what it would
// change.
class QueltGauges {
 public:
  using People = ForPeople::People;
  static constexpr const char *Key = "gz", *ShowNotice = "gauge.show";
  static constexpr Color Bad{0.906f, 0.298f, 0.235f, 1}, Middle{0.961f, 0.659f, 0.141f, 1},
      Good{0.278f, 0.761f, 0.396f, 1};
  static constexpr std::array<std::string_view, 5> Faces{"sentiment_very_dissatisfied", "sentiment_dissatisfied",
                                                         "sentiment_neutral", "sentiment_satisfied",
                                                         "sentiment_very_satisfied"};
  struct Seen {
    std::string score, character;  // beside whom, by id or name; empty: on the screen
    FIELDS(Named("s", score), Named("c", character))
    bool operator==(const Seen&) const = default;
  };

  static void Show(const std::string& score, const std::string& character, const People& people);
  static void Hide(const std::string& score, const People& people);  // empty: all of theirs
  static std::vector<Seen> Mine();

  // ---- what an answer would change
  static void Preview(const ByName<float>& changes);
  static void ClearPreview();
  static void CommitPreview(const ScoreReason& why);  // they become real
  static float Pending(std::string_view score);
  static float ShownValue(std::string_view score);
  static std::string Percent(const ScoreDef& score, float value);
  static Color Tone(float goodness);
  static inline PerRun<Event<>> Changed;

  static void Boot();

 private:
  struct Sent {
    float before = 0, change = 0;
    double until = 0;
  };
  static inline PerRun<std::map<std::string, float, std::less<>>> pending_;
  static inline PerRun<std::map<std::string, Sent, std::less<>>> sent_;  // on their way to whoever decides
};

}  // namespace Quelt::Creator
