/*
 * Remembers by name which tool fills a list, and looks that tool up in the rail when somebody
 * asks.
 */
#include "app/making/panels/ListMakers.h"

#include <map>

#include "app/making/panels/QueltEditRail.h"

namespace Quelt::Creator {

namespace {
PerRun<std::map<std::string, std::string, std::less<>>> tools;  // by the list
}

// A list that is named again goes to the later tool.
void ListMakers::Add(std::string_view tool, std::initializer_list<std::string_view> lists) {
  for (const std::string_view list : lists) tools->insert_or_assign(std::string(list), std::string(tool));
}

KeptTool ListMakers::Of(std::string_view list) {
  const auto tool = tools->find(list);
  return tool == tools->end() ? nullptr : RoomTools::Find(QueltEditRail::Tools(), tool->second);
}

}  // namespace Quelt::Creator
