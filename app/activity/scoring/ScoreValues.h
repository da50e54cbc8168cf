#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// The scores of a player, a team or the room, as the room keeps them: their values, and when each changed last.
struct ScoreValues {
  ByName<float> v;
  ByName<int64_t> t;
  ByName<ByName<float>> by;  // of these, what each page of scripts has given
  FIELDS(v, t, by)
};

using SkillValues = ByName<std::vector<float>>;  // what was earned, and what could have been

}  // namespace Quelt::Creator
