/*
 * Keeps deeds as lines of one text in the player's own info, where Note adds a line unless Has
 * finds it already.
 */
#include "app/activity/conditions/TaskMemory.h"

#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr char Next = '\n', Part = '\t';

// "talk\t17", "end\td_5\tescaped": a line for each deed.
bool Is(std::string_view line, std::string_view deed, std::string_view id, std::string_view how) {
  for (const std::string_view part : {deed, id, how}) {
    // A part that isn't there reads as empty. So "talk\t17" answers a question without `how`, but
    // "end\td_5\tescaped" only one that asks for "escaped".
    const std::string_view own = line.substr(0, line.find(Part));
    if (!Text::EqualIgnoringCase(own, part)) return false;
    line.remove_prefix(std::min(own.size() + 1, line.size()));
  }
  return true;
}

}  // namespace

bool TaskMemory::Has(std::string_view deed, std::string_view id, std::string_view how) {
  if (id.empty()) return false;
  for (std::string_view all = QueltCreatorNet::Info(QueltCreatorNet::Me(), Key); !all.empty();) {
    const std::string_view line = all.substr(0, all.find(Next));
    if (Is(line, deed, id, how)) return true;
    all.remove_prefix(std::min(line.size() + 1, all.size()));
  }
  return false;
}

void TaskMemory::Note(std::string_view deed, std::string_view id, std::string_view how) {
  if (id.empty()) return;
  std::string line;
  for (const std::string_view part : {deed, id, how}) {
    // A separator inside a part would split the line wrongly when read, so such a deed isn't noted
    // at all.
    if (part.find(Next) != part.npos || part.find(Part) != part.npos) return;
    if (!line.empty() && !part.empty()) line += Part;
    line += part;
  }
  // A repeated deed keeps its old place, and so its age when the oldest are dropped.
  if (Has(deed, id, how)) return;
  std::string all(QueltCreatorNet::Info(QueltCreatorNet::Me(), Key));
  while (!all.empty() && all.size() + line.size() > Most) all.erase(0, std::min(all.find(Next), all.size() - 1) + 1);
  if (!all.empty()) all += Next;
  QueltCreatorNet::SetInfo(QueltCreatorNet::Me(), Key, all + line);
}

}  // namespace Quelt::Creator
