#include "app/activity/conditions/TaskMemory.h"

#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

namespace {

// A line for each deed.
bool Holds(std::string_view all, std::string_view deed) {
  for (size_t at = all.find(deed); at != all.npos; at = all.find(deed, at + 1)) {
    const size_t end = at + deed.size();
    if ((at == 0 || all[at - 1] == '\n') && (end == all.size() || all[end] == '\n')) return true;
  }
  return false;
}

}  // namespace

bool TaskMemory::Has(std::string_view deed) {
  return !deed.empty() && Holds(QueltCreatorNet::Info(QueltCreatorNet::Me(), Key), deed);
}

void TaskMemory::Note(std::string_view deed) {
  if (deed.empty() || deed.find('\n') != deed.npos || Has(deed)) return;
  std::string all(QueltCreatorNet::Info(QueltCreatorNet::Me(), Key));
  while (!all.empty() && all.size() + deed.size() > Most) all.erase(0, std::min(all.find('\n'), all.size() - 1) + 1);
  if (!all.empty()) all += '\n';
  QueltCreatorNet::SetInfo(QueltCreatorNet::Me(), Key, all.append(deed));
}

}  // namespace Quelt::Creator
