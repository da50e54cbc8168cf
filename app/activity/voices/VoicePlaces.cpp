#include "app/activity/voices/VoicePlaces.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

// All of them: so one that is missing later was removed, while a document without any marks was read anew.
std::string VoicePlaces::Hold(const std::vector<Line>& near, const std::string& place) {
  static PerRun<int> marks;
  for (const Line& line : near) {
    if (!*line.mark) *line.mark = ++*marks;
  }
  const auto said = std::ranges::find(near, place, &Line::place);
  return said == near.end() ? place : place + "@" + std::to_string(*said->mark);
}

std::string VoicePlaces::Now(const std::vector<Line>& near, const std::string& held) {
  const size_t at = held.rfind('@');
  if (at == std::string::npos) return held;
  const int mark = Numbers::ParseInt(held.substr(at + 1)).value_or(0);
  const auto said = std::ranges::find(near, mark, [](const Line& line) { return *line.mark; });
  if (said != near.end()) return said->place;
  const bool isReadAnew = !near.empty() && std::ranges::none_of(near, [](const Line& line) { return *line.mark; });
  return isReadAnew ? Before(held) : "";
}

}  // namespace Quelt::Creator
