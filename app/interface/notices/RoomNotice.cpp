#include "app/interface/notices/RoomNotice.h"

#include <map>

#include "app/interface/notices/QueltToasts.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
struct Told {
  std::string words;
  int people = 0;
  double at = 0;
};
PerRun<std::map<std::string, Told, std::less<>>> told;  // by key
PerRun<bool> tells{false};
}  // namespace

void RoomNotice::Tell(std::string_view key, const std::string& name, std::string_view icon) {
  constexpr double AtOnce = 5;  // seconds
  Told& last = (*told)[std::string(key)];
  const double now = Clock::RealTime();
  if (now - last.at > AtOnce) last.people = 0;
  last.at = now;
  if (++last.people > 1) QueltToasts::Dismiss(last.words);
  last.words = last.people > 1 ? QueltLoc::Get(std::string(key) + ".many", {last.people}) : QueltLoc::Get(key, {name});
  *tells = true;
  QueltToasts::ShowIcon(last.words, icon);
  *tells = false;
}

bool RoomNotice::Now() { return *tells; }

}  // namespace Quelt::UI
