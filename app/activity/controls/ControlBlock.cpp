/*
 * Holds the rules of controls: which lights a state sets, how a code is compared, where a dial can
 * stop and which states a control has.
 */
#include "app/activity/controls/ControlBlock.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/data/Hash.h"

namespace Quelt::Creator {

using UI::QueltLoc;

bool StateLook::LightsConverter::Read(Lights& lights, const Json& from, JsonRules&) {
  lights.clear();
  // Anything but an object counts as no lights, not as a failure, and entries that aren't true or
  // false are skipped.
  if (!from.is_object()) return true;
  for (const auto& [element, on] : from.items()) {
    if (on.is_boolean()) lights[element] = on.get<bool>();
  }
  return true;
}

void StateLook::LightsConverter::Write(const Lights& lights, Json& to, JsonRules&) {
  to = Json::object();
  for (const auto& [element, on] : lights) to[element] = on;
}

std::string KeypadRules::Fingerprint(std::string_view code) {
  // Trimmed and in capitals, so " ab1 " and "AB1" give the same fingerprint.
  return Text::Hex(Hash::Sha256("lumix.tapcd9:" + Text::Upper(Text::Trim(code))));
}

// In doubles, as the ends may be as far from each other as numbers go.
float DialRules::Snap(float value) const {
  // Steps count from `from`, not from 0. From 1 to 10 by 2, 5.8 becomes 5, and 12 is held at 10
  // though no step falls there.
  const double first = from, last = to, steps = std::nearbyint((value - first) / Step());
  return static_cast<float>(std::clamp(first + Step() * steps, std::min(first, last), std::max(first, last)));
}

float DialRules::ShareOf(float value) const {
  const double first = from;
  // Equal ends would divide by zero. Ends may also run downwards: from 10 to 0, 7.5 gives 0.25,
  // and At turns that back into 7.5.
  return from == to ? 0 : static_cast<float>(std::clamp((value - first) / (to - first), 0.0, 1.0));
}

float DialRules::At(float share) const {
  const double first = from;
  return static_cast<float>(first + (to - first) * Clamp01(share));
}

bool DialRules::IsRight(float value) const {
  return hasRight && value >= std::min(rightFrom, rightTo) && value <= std::max(rightFrom, rightTo);
}

// The right ones may lie beyond its ends, or between two of its steps.
bool DialRules::CanBeRight() const {
  const float first = std::min(rightFrom, rightTo);
  // Snapping may land below the right range, so its neighbours are tried too. With steps of 1 from
  // 0 and 3.2 to 4.1 right, the stops are 2, 3 and 4, and 4 is right.
  return std::ranges::any_of(std::array{first - Step(), first, first + Step()}, [this](float near) {
    const float value = Snap(near);
    return IsRight(Numbers::ParseFloat(Numbers::Format(value, "0.####")).value_or(value));  // as it is kept
  });
}

const ControlState* ControlBlock::State(std::string_view name) const {
  // The result points into `states`, and is void once states are added or replaced.
  const auto found = std::ranges::find_if(
      states, [&](const ControlState& state) { return Text::EqualIgnoringCase(state.name, name); });
  return found == states.end() ? nullptr : &*found;
}

std::string ControlBlock::Start() const {
  if (kind == Dial) return Numbers::Shortest(dial.start);
  if (!HasStates() || states.empty()) return {};
  // `starts` may name a state that was renamed or removed; the first one then steps in.
  const ControlState* first = starts ? State(*starts) : nullptr;
  return first ? first->name : states.front().name;
}

// No other state has it, whatever was removed before.
std::string ControlBlock::FreeName() const {
  // With names ending in 1 and 3 left, it tries 3, finds it taken and returns 4.
  for (size_t number = states.size() + 1;; ++number) {
    std::string name = QueltLoc::Get("objects.state.default") + " " + std::to_string(number);
    if (!State(name)) return name;
  }
}

void ControlBlock::EnsureStates() {
  // A switch with any other number of states loses them all for a fresh pair, while a selector
  // keeps what it has and is filled up to three.
  if (kind == Switch && states.size() != 2) {
    states = {{.name = QueltLoc::Get("objects.state.off")}, {.name = QueltLoc::Get("objects.state.on")}};
    states[1].look.glow = "#34D399";
  } else if (kind == Selector && states.size() < 2) {
    while (states.size() < 3) states.push_back({.name = FreeName()});
  } else {
    return;
  }
  starts = states.front().name;
}

}  // namespace Quelt::Creator
