#pragma once
#include "app/activity/hunts/QueltHunt.h"
#include "app/making/panels/FeatureTab.h"
#include "app/making/panels/QueltEditRail.h"

namespace Quelt::Creator {

// Where a creator says what is to be found in a hunt, and how it goes.
class HuntTab final : public FeatureTab<QueltHunt> {
 public:
  HuntTab() : FeatureTab(QueltHunt::Kind, "items.hunt.tab") {}
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  std::string Said(const RuntimeMadeObject& object) const override;

 protected:
  void Show(Node& page, QueltHunt& hunt) override;

 private:
  template <class F>
  void Change(F change);
  void AddTargets(Node& page);
  void AddPicker(Node& page);
  void AddRules(Node& page);
  std::string language_ = QueltLoc::Language();
};

// Lists the hunts of a space, and makes new ones.
class QueltHuntsPanel final : public CreatorPanel {
 public:
  static int Count() { return static_cast<int>(QueltHunt::Present().size()); }
  static Task<> AddHunt();

 protected:
  void BuildFoot(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override { return "items.hunt.panel.empty"; }
};

}  // namespace Quelt::Creator
