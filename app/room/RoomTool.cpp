/*
 * Keeps the tools of a run in one list, sorted by group and then by order. Adding keeps it sorted,
 * so a range of groups is found by binary search and handed out as a span, without a copy. Such a
 * span points into the list and doesn't outlast the next addition; the version tells when that has
 * happened.
 */
#include "app/room/RoomTool.h"

#include <algorithm>

#include "app/room/QueltOnePanel.h"
#include "base/Waiting.h"

namespace {

struct ToolList {
  RoomTools::List tools;
  int version = 0;
};
PerRun<ToolList> toolList;

std::pair<RoomTool::Group, int> PlaceOf(const KeptTool& tool) { return {tool->group, tool->order}; }

}  // namespace

RoomTool::OnWrist::Row RoomTool::WristRow() const {
  using enum OnWrist::Row;
  if (wrist.row != OfGroup) return wrist.row;
  // Rests on the order of the enumerators: Rail, Top and Wrist give Extras, Card and Leading give
  // Leading, Activities to Exit give None.
  if (group <= Group::Top || group == Group::Wrist) return Extras;
  return group <= Group::Leading ? Leading : None;
}

bool RoomTool::Ask(const std::function<bool()>& question, bool without) {
  try {
    return question ? question() : without;
  } catch (...) {
    LogEscaped("[RoomTool] A tool", std::current_exception());
    return false;
  }
}

void RoomTools::Add(RoomTool tool) {
  if (tool.close)
    QueltOnePanel::Add({tool.id, [lit = tool.lit] { return RoomTool::Ask(lit, false); }, tool.close,
                        std::string(QueltOnePanel::Tools)});
  ++toolList->version;
  List& tools = toolList->tools;
  std::erase_if(tools, [&](const auto& other) { return other->group == tool.group && other->id == tool.id; });
  KeptTool added = std::make_shared<const RoomTool>(std::move(tool));
  // Behind those of equal group and order, so that these stay in the order in which they were
  // added.
  tools.insert(std::ranges::upper_bound(tools, PlaceOf(added), {}, PlaceOf), std::move(added));
}

RoomTools::View RoomTools::Of(RoomTool::Group first, RoomTool::Group last) {
  const auto group = [](const auto& tool) { return tool->group; };
  const List& tools = toolList->tools;
  return {std::ranges::lower_bound(tools, first, {}, group), std::ranges::upper_bound(tools, last, {}, group)};
}

KeptTool RoomTools::Find(View tools, std::string_view id) {
  const auto found = std::ranges::find_if(tools, [&](const auto& tool) { return tool->id == id; });
  return found == tools.end() ? nullptr : *found;
}

int RoomTools::Version() { return toolList->version; }

void RoomTools::Press(KeptTool tool) {
  tool->press();
  if (tool->IsLit()) (*Opened)(*tool);
}
