#pragma once
#include "app/activity/zones/QueltZone.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltEditRail.h"

namespace Quelt::Creator {

// Lists the zones of a space, and what other features add to them, and makes new ones.
class QueltZonesPanel final : public CreatorPanel {
 public:
  // Others list here what bars the way, and put buttons under that for new zones.
  static inline PerRun<Event<std::vector<Entry>&>> MoreRows;
  static inline PerRun<Event<Node&>> MoreButtons;

  static int Count();
  static CreatorEdit::Spot NewPlace();
  static Task<Ref<RuntimeMadeObject>> PlaceZone(CreatorEdit::Spot spot);
  static std::string Meta(const ZoneBlock& block);

 protected:
  void BuildFoot(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override { return "zones.panel.empty"; }
};

}  // namespace Quelt::Creator
