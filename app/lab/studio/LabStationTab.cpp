/*
 * Builds the inspector page of a station: the names of what stands on it, a form for copies, a row
 * for saving it as a kit, and buttons that act on the whole station. The form writes what is
 * entered into copies_ and kitName_, and the buttons read these fields only when pressed. So a
 * press uses the latest entries, without the page being rebuilt in between.
 */
#include "app/lab/studio/LabStationTab.h"

#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/EndRow.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/kits/OwnKits.h"
#include "app/making/panels/FormRows.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;

std::string LabStationTab::Said(const RuntimeMadeObject& object) const {
  std::string names;
  const auto* station = object.node().Get<LabStation>();
  if (!station) return names;
  // Members are weak references, and one whose object is gone is skipped. Two live members give
  // "A, B", none gives an empty text, which Build takes as an empty area.
  for (const Ref<LabObject>& member : station->Members()) {
    if (member) names += (names.empty() ? "" : ", ") + member->RealName();
  }
  return names;
}

void LabStationTab::Build(Node& page, RuntimeMadeObject& object) {
  auto* station = object.node().Get<LabStation>();
  if (!station) return;
  CreatorUI::Hint(page, "lab.station.hint");
  const std::string names = Said(object);
  // Counts only members that still exist, as Said does, so that the number fits the names listed
  // under it.
  const auto count = std::ranges::count_if(station->Members(), [](const auto& member) { return bool(member); });
  CreatorUI::Words(page,
                   names.empty() ? QueltLoc::Get("lab.station.emptyArea")
                                 : QueltLoc::Get("lab.station.holds", {count}) + "\n" + names,
                   TextRole::Body, ColorRole::TextSecondary)
      .SetWrap(true);
  AddCopies(page, *station);
  AddKit(page, *station);
  AddTools(page, *station);
}

void LabStationTab::AddCopies(Node& page, LabStation& station) {
  CreatorUI::Overline(page, "lab.station.duplicate");
  const FormRows rows(page, LabelWidth);
  // Takes a pointer to the field, so one helper serves both counts. Its callback copies that
  // pointer, since the helper's own arguments are gone when a number is entered. The lower limit
  // of 1 matters for columns, by which StationCopies::Offset divides.
  const auto count = [&](const char* key, int StationCopies::* value, int most) {
    rows.Count(key, copies_.*value, 1, most, {this, [this, value](int number) { copies_.*value = number; }});
  };
  count("lab.station.copies", &StationCopies::count, 40);
  count("lab.station.columns", &StationCopies::columns, 20);
  rows.Number("lab.station.gap", copies_.gap, 0, 5, {this, [this](float gap) { copies_.gap = gap; }});
  CreatorUI::Button(AmongFields(page, LabelWidth), "lab.station.duplicateGo", ButtonVariant::Primary, "library_add",
                    {&station, [this, &station] { copies_.Make(station); }}, ControlSize::Small);
}

void LabStationTab::AddKit(Node& page, LabStation& station) {
  CreatorUI::Overline(page, "lab.station.kit");
  Box& row = CreatorUI::Row(page, "Kit", 8, 40);
  // The name is kept in the tab and not in the field, so a page that this tab builds again starts
  // with what was typed.
  CreatorUI::Field(row, "lab.station.kitName", kitName_,
                   {this, [this](const std::string& typed) { kitName_ = typed; }});
  CreatorUI::Button(row, "lab.station.kitSave", ButtonVariant::Secondary, "inventory_2",
                    {&station, [this, &station] { OwnKits::Save(station, kitName_); }}, ControlSize::Small);
}

void LabStationTab::AddTools(Node& page, LabStation& station) {
  Factory::Divider(page);
  EndRow(page, "lab.a.station.reset", "restart_alt", {&station, &LabStation::RequestReset});
  // Claims are released by the id of the station's own lab object, which is looked up at the
  // press.
  EndRow(page, "lab.a.station.free", "lock_open", {&station, [&station] { LabClaims::Free(station.Lab().Id()); }});
}

}  // namespace Quelt::Interactables
