/*
 * Holds the table of levels and the index of the one in force, and tells listeners when Set moves
 * it.
 */
#include "engine/render/Quality.h"

#include "base/PerRun.h"

namespace {

constexpr Quality::Level levels[] = {
    {"Phone Low", 1, 0, 0, 0.5f, true, false},       {"Phone Medium", 2, 1024, 20, 0.7f, false, false},
    {"Phone High", 4, 2048, 30, 1, false, true},     {"Desktop Low", 1, 1024, 25, 0.5f, true, false},
    {"Desktop Medium", 4, 2048, 40, 1, false, true}, {"Desktop High", 4, 4096, 60, 1, false, true},
    {"Headset Low", 2, 0, 0, 0.5f, true, false},     {"Headset Medium", 4, 1024, 20, 0.7f, false, true},
    {"Headset High", 4, 2048, 30, 1, false, true}};
// Desktop Medium, counted from 0, until Set chooses another; a row put in before it would shift
// this.
constexpr int Usual = 4;

PerRun<int> current{Usual};
PerRun<Event<>> change;

}  // namespace

std::span<const Quality::Level> Quality::Levels() { return levels; }
const Quality::Level& Quality::Now() { return levels[*current]; }
int Quality::Index() { return current; }
Event<>& Quality::changed() { return change; }

bool Quality::Set(std::string_view name) {
  for (int i = 0; i < static_cast<int>(std::size(levels)); ++i) {
    if (levels[i].name != name) continue;
    // The index changes before the event goes out, so listeners get the new level from Now.
    // Choosing the present one succeeds without an event.
    if (std::exchange(*current, i) == i) return true;
    change.Get()();
    return true;
  }
  return false;
}
