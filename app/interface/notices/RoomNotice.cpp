/*
 * Merges notices of one key into a single toast with their number as long as they follow closely.
 */
#include "app/interface/notices/RoomNotice.h"

#include <map>

#include "app/interface/notices/QueltToasts.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
struct Told {
  std::string words;
  int times = 0;
  double at = 0;
};
PerRun<std::map<std::string, Told, std::less<>>> told;  // by key
PerRun<bool> tells{false};
}  // namespace

void RoomNotice::Tell(std::string_view key, const std::string& name, std::string_view icon, bool isGain) {
  constexpr double AtOnce = 5;  // seconds
  Told& last = (*told)[std::string(key)];
  const double now = Clock::RealTime();
  // The span runs from the latest notice, not the first: at 0, 4 and 8 seconds, the third still
  // counts as three.
  if (now - last.at > AtOnce) last.times = 0;
  last.at = now;
  // The old toast is found by its words, so this comes before they are replaced.
  if (++last.times > 1) QueltToasts::Dismiss(last.words);
  last.words = last.times > 1 ? QueltLoc::Get(std::string(key) + ".many", {last.times}) : QueltLoc::Get(key, {name});
  *tells = true;
  QueltToasts::ShowIcon(last.words, icon, isGain ? ToastKind::Success : ToastKind::Info);
  *tells = false;
}

bool RoomNotice::Now() { return *tells; }

}  // namespace Quelt::UI
