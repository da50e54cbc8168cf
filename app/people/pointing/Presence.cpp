/*
 * Keeps the living limits by thing and works out how much of a thing is here: the lowest of its
 * own state, the limits on it and its parents, and what the listeners of `Asked` make of that.
 */
#include "app/people/pointing/Presence.h"

#include <map>

namespace {

struct Limited {
  Presence::Is is;
  bool mine;
  bool operator==(const Limited&) const = default;
};
PerRun<std::multimap<const Node*, Limited>> limits;

bool IsAway(const Node* thing) {
  const auto [first, last] = limits->equal_range(thing);
  return std::any_of(first, last, [](const auto& one) { return one.second.is == Presence::Away; });
}

}  // namespace

Presence::Limit::Limit(const Node& thing, Is is, bool mine) : thing_(&thing), is_(is), mine_(mine) {
  const bool was = IsAway(thing_);
  limits->emplace(thing_, Limited{is, mine});
  if (IsAway(thing_) != was) ++Changes.Get();
}

Presence::Limit::~Limit() {
  const auto [first, last] = limits->equal_range(thing_);
  const auto own = std::find_if(first, last, [&](const auto& one) { return one.second == Limited{is_, mine_}; });
  if (own == last) return;
  // Others may still keep the thing away: of two `Away` limits, the end of the first changes
  // nothing, that of the second counts.
  const bool was = IsAway(thing_);
  limits->erase(own);
  if (IsAway(thing_) != was) ++Changes.Get();
}

Presence::Is Presence::Of(const Node& thing, For whom) {
  Is is = thing.shown() ? Here : Away;
  for (const Node* at = limits->empty() ? nullptr : &thing; at; at = at->parent()) {
    const auto [first, last] = limits->equal_range(at);
    for (auto one = first; one != last; ++one) {
      // `Away` is the lowest value and `Here` the highest, so the strictest limit wins in whatever
      // order they come.
      if (whom == For::Me || !one->second.mine) is = std::min(is, one->second.is);
    }
  }
  if (is != Away) (*Asked)(thing, whom, is);
  return is;
}
