/*
 * Builds the lines and buttons that lead from one panel to another tool. ToTool and ToFlow both go
 * through Row and differ in what a press does, while ToMaker puts a bare button into a row that
 * already exists. Presses end in the edit rail or, for Flow, in the tool "Events".
 */
#include "app/making/panels/CreatorLinks.h"

#include "app/making/panels/ListMakers.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/RoomTool.h"

namespace Quelt::Creator {

Box& CreatorLinks::Row(Node& parent, std::string_view hintKey, std::string_view linkKey, const Action<>& go,
                       std::string_view icon) {
  Box& column = CreatorUI::Column(parent, "Link", 4);
  if (!hintKey.empty()) CreatorUI::Hint(column, hintKey);
  Box& line = CreatorUI::Row(column, "Line", 0, 32);
  const QueltButton& link = CreatorUI::Button(line, linkKey, ButtonVariant::Ghost, icon, go, ControlSize::Small);
  // A plate needs more air above it than words do.
  if (!hintKey.empty() && link.variant != ButtonVariant::Ghost) line.node().Get<RowLayout>()->SetPadding({0, 0, 6, 0});
  return column;
}

Box& CreatorLinks::ToTool(Node& parent, std::string_view hintKey, std::string toolId) {
  // Looked up before the id is moved into the action below.
  const std::string name = QueltEditRail::NameKeyOf(toolId);
  return Row(parent, hintKey, name, [id = std::move(toolId)] { QueltEditRail::OpenTool(id); });
}

// Without a maker for this list it adds nothing and returns false, so the caller can show
// something else.
bool CreatorLinks::ToMaker(Node& row, std::string_view list) {
  const KeptTool tool = ListMakers::Of(list);
  if (!tool) return false;
  // The row may be gone when this runs, so it is held as a Ref and checked; the tool then opens
  // all the same.
  const auto go = [row = Ref(row), id = tool->id] {
    const auto* dialog = row ? row->Above<CreatorModalGuard>() : nullptr;
    if (dialog && dialog->modal) dialog->modal->RaiseClosing();
    QueltEditRail::OpenTool(id);
  };
  CreatorUI::Button(row, tool->label, ButtonVariant::Secondary, "arrow_forward", Action<>(go), ControlSize::Small);
  return true;
}

Box& CreatorLinks::ToFlow(Node& parent, std::string_view hintKey) {
  return Row(parent, hintKey, "creator.links.flow", &CreatorLinks::Flow, "bolt");
}

// The Tools panel closes in any case; the press follows only if the tool is found and shown.
void CreatorLinks::Flow() {
  QueltOnePanel::Close(QueltOnePanel::Tools);
  const KeptTool events = RoomTools::Find(RoomTools::Of(RoomTool::Group::Rail), "Events");
  if (events && events->IsShown()) RoomTools::Press(events);
}

}  // namespace Quelt::Creator
