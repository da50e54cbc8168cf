#include "app/blocks/language/MissedMessages.h"

#include <map>

#include "base/PerRoom.h"
#include "engine/scene/Clock.h"

namespace {
constexpr double Lately = 60;  // seconds: makers who play go back to their scripts to see why
PerRoom<std::map<std::string, std::map<std::string, double>>> missed;  // by page and head: when
}  // namespace

void MissedMessages::Note(const std::string& page, const std::string& head) {
  (*missed)[page][head] = Clock::RealTime();
}

std::vector<std::string> MissedMessages::Of(const std::string& page) {
  std::vector<std::string> heads;
  const auto known = missed->find(page);
  if (known == missed->end()) return heads;
  std::erase_if(known->second, [](const auto& one) { return one.second + Lately < Clock::RealTime(); });
  for (const auto& [head, at] : known->second) heads.push_back(head);
  return heads;
}
