/*
 * Answers questions about a scene's scoring rules: colours, where a value lies in its score's
 * range, and which record has an id. Colours are stored as text and parsed whenever they are asked
 * for. Goodness builds on Share, while Clamp works apart from both. Two of the stored fields go
 * through OrDefault on their way in and out.
 */
#include "app/activity/scoring/ScoringSetup.h"

#include <algorithm>

#include "app/interface/kit/QueltTheme.h"
#include "base/ById.h"

namespace Quelt::Creator {

namespace {

// Text that isn't a hex colour gives #22D3EE in rounded numbers, also for badges.
Color Read(const std::string& color) { return UI::QueltTheme::TryHex(color).value_or(Color{0.13f, 0.83f, 0.93f, 1}); }

// Older scenes have an empty list or a null in the place of some records.
struct OrDefault {
  template <class T>
  static bool Read(T& record, const Json& from, JsonRules& rules) {
    // Anything but an object resets the record and still counts as read.
    if (from.is_object()) return KindOf<T>().read(&record, from, rules);
    record = T{};
    return true;
  }
  template <class T>
  static void Write(const T& record, Json& to, JsonRules& rules) {
    KindOf<T>().write(&record, to, rules);
  }
};

}  // namespace

Color ScoreDef::Colour() const { return Read(color); }
Color SkillDef::Colour() const { return Read(color); }
Color BadgeDef::Colour() const { return Read(color); }

ScoreDef ScoreDef::Points() {
  ScoreDef points;
  points.id = "points";
  points.name.Set("en", "Points");
  points.name.Set("fr", "Points");
  return points;
}

float ScoreDef::Share(float value) const {
  const float low = min.value_or(0), high = max.value_or(100);
  // Equal limits would divide by zero. With min -50 and max 50, a value of 25 gives 75 / 100 =
  // 0.75, which Goodness turns into 0.25 where low is good.
  return low == high ? 0 : std::clamp((value - low) / (high - low), 0.0f, 1.0f);
}

float ScoreDef::Goodness(float value) const { return highGood ? Share(value) : 1 - Share(value); }

float ScoreDef::Clamp(float value) const {
  // Unlike in Share, a missing limit leaves that side open: with only a min of 0, -5 becomes 0 and
  // 500 stays.
  if (min) value = std::max(value, *min);
  return max ? std::min(value, *max) : value;
}

void ScoringSetup::ListFields(RecordFields& fields) {
  fields.Add("scores, skills, rules, onlyRules, grade, visibility, used, details, leaderboard, badges",
             {scores, skills, rules, onlyRules, Via<OrDefault>(grade), visibility, used, details,
              Via<OrDefault>(leaderboard), badges});
}

const ScoreDef* ScoringSetup::Score(std::string_view id) const { return ById(scores, id); }
const SkillDef* ScoringSetup::Skill(std::string_view id) const { return ById(skills, id); }
const BadgeDef* ScoringSetup::Badge(std::string_view id) const { return ById(badges, id); }

}  // namespace Quelt::Creator
