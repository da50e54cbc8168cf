#pragma once
#include <span>
#include <string_view>

#include "app/people/pointing/Presence.h"
#include "base/AnyOf.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// What learners will find of a thing at best: what its makers have hidden can still be shown by a script.
struct PresenceInPlay {
  static Presence::Is Of(const RuntimeMadeObject& thing);
  // Whether a script of this scene has such a block for the thing.
  static bool ByScript(const RuntimeMadeObject& thing, std::span<const std::string_view> blocks);
  // Features with things that are away at first say which of them never come.
  static inline PerRun<AnyOf<const RuntimeMadeObject&>> StaysAway;
};

}  // namespace Quelt::Creator
