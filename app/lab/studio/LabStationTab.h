#pragma once
#include "app/lab/studio/StationCopies.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Interactables {

// What a station holds, and what one does with all of it: copies for other teams, a kit, a fresh start.
class LabStationTab final : public Creator::InspectorTab {
 public:
  std::string_view Id() const override { return "labStation"; }
  std::string_view TitleKey() const override { return "lab.tab.station"; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<LabStation>(); }
  int Place() const override { return Below; }
  std::string Said(const RuntimeMadeObject& object) const override;  // who stands on it
  void Build(Node& page, RuntimeMadeObject& object) override;

 private:
  void AddCopies(Node& page, LabStation& station);
  void AddKit(Node& page, LabStation& station);
  void AddTools(Node& page, LabStation& station);
  StationCopies copies_;  // as they were made last
  std::string kitName_;
};

}  // namespace Quelt::Interactables
