#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/core/LabObject.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Interactables {

// Who may use a lab object, and how: whose it is, whether it moves, what learners read on it.
class LabAccessTab final : public Creator::InspectorTab {
 public:
  std::string_view Id() const override { return "labAccess"; }
  std::string_view TitleKey() const override { return "lab.tab.access"; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<LabObject>(); }
  int Place() const override { return Below; }
  std::string Said(const RuntimeMadeObject& object) const override;
  void Build(Node& page, RuntimeMadeObject& object) override;

 private:
  template <class F>
  void Change(F change);
  Action<const std::string&> Sets(std::string LabBlock::* field);
  void AddOwnership(Node& page);
  void AddHandling(Node& page);
  void AddWords(Node& page);
  void AddWhoChanges(Node& page);
  Ref<LabObject> lab_;
};

}  // namespace Quelt::Interactables
