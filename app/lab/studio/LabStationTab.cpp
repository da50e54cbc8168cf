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
  auto row = [&](const char* key, float now, const Action<float>& changed) {
    Box& line = CreatorUI::LabelledRow(page, key, 170);
    TextField& field = CreatorUI::Field(line, "", UI::QueltNumbers::Say(now, "0.##"), {}, 90, true);
    field.ended.Listen(Action<const std::string&>(&field, [changed](const std::string& typed) {
      float number = 0;
      if (UI::QueltNumbers::TryParse(typed, number)) changed(number);
    }));
  };
  auto whole = [this](int StationCopies::* field, int most) {
    return Action<float>(
        this, [this, field, most](float typed) { copies_.*field = std::clamp(Numbers::ToInt(typed), 1, most); });
  };
  row("lab.station.copies", static_cast<float>(copies_.count), whole(&StationCopies::count, 40));
  row("lab.station.columns", static_cast<float>(copies_.columns), whole(&StationCopies::columns, 20));
  row("lab.station.gap", copies_.gap, {this, [this](float typed) { copies_.gap = std::clamp(typed, 0.0f, 5.0f); }});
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
