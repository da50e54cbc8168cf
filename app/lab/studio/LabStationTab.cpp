#include "app/lab/studio/LabStationTab.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/kits/OwnKits.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Interactables {

using namespace Creator;

std::string LabStationTab::Said(const RuntimeMadeObject& object) const {
  std::string names;
  const auto* station = object.node().Get<LabStation>();
  if (!station) return names;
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
  CreatorUI::Label(page, "lab.station.duplicate", TextRole::BodyStrong);
  auto row = [&]<class T>(const char* key, T StationCopies::* value, float least, float most) {
    Box& line = CreatorUI::LabelledRow(page, key, 170);
    const auto shown = [this, value] { return UI::QueltNumbers::Say(static_cast<float>(copies_.*value), "0.##"); };
    TextField& field = CreatorUI::Field(line, "", shown(), {}, 90, true);
    field.ended.Listen(Action<const std::string&>(&field, [=, this, &field](const std::string& typed) {
      float number = 0;
      if (UI::QueltNumbers::TryParse(typed, number)) copies_.*value = static_cast<T>(std::clamp(number, least, most));
      field.SetQuietly(shown());  // it says what counts
    }));
  };
  row("lab.station.copies", &StationCopies::count, 1, 40);
  row("lab.station.columns", &StationCopies::columns, 1, 20);
  row("lab.station.gap", &StationCopies::gap, 0, 5);
  CreatorUI::Button(page, "lab.station.duplicateGo", ButtonVariant::Primary, "content_copy",
                    {&station, [this, &station] { copies_.Make(station); }});
}

void LabStationTab::AddKit(Node& page, LabStation& station) {
  CreatorUI::Label(page, "lab.station.kit", TextRole::BodyStrong);
  Box& row = CreatorUI::Row(page, "Kit", 8, 40);
  CreatorUI::Field(row, "lab.station.kitName", kitName_,
                   {this, [this](const std::string& typed) { kitName_ = typed; }});
  CreatorUI::Button(row, "lab.station.kitSave", ButtonVariant::Secondary, "inventory_2",
                    {&station, [this, &station] { OwnKits::Save(station, kitName_); }}, ControlSize::Small);
}

void LabStationTab::AddTools(Node& page, LabStation& station) {
  Box& row = CreatorUI::Column(page, "Tools", 8);
  CreatorUI::Button(row, "lab.a.station.reset", ButtonVariant::Secondary, "restart_alt",
                    {&station, &LabStation::RequestReset});
  CreatorUI::Button(row, "lab.a.station.free", ButtonVariant::Ghost, "lock_open",
                    {&station, [&station] { LabClaims::Free(station.Lab().Id()); }});
}

}  // namespace Quelt::Interactables
