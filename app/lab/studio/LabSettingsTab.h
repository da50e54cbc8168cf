#pragma once
#include "app/lab/core/LabObject.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Interactables {

// The tab for the values with which a lab object begins, and to which a reset returns it.
class LabSettingsTab final : public Creator::InspectorTab {
 public:
  std::string_view Id() const override { return "lab"; }
  std::string_view TitleKey() const override { return "lab.tab.settings"; }
  bool Applies(const RuntimeMadeObject& object) const override;
  int Place() const override { return Below; }
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  std::string Said(const RuntimeMadeObject& object) const override;
  void Build(Node& page, RuntimeMadeObject& object) override;

 private:
  void AddRow(Node& page, LabObject& lab, const ParamDef& param);
  void AddAngle(Node& page, LabObject& lab);
  void AddTools(Node& page, LabObject& lab);
};

}  // namespace Quelt::Interactables
