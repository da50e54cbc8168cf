#pragma once
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltEditRail.h"

namespace Quelt::Creator {

// Lists the points and paths of a space, and makes new ones.
class QueltPointsPanel final : public CreatorPanel {
 public:
  static int Count();
  static Task<Ref<RuntimeMadeObject>> PlacePoint(CreatorEdit::Spot spot);

 protected:
  void BuildFoot(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override { return "paths.panel.empty"; }
  std::string_view NoGroupKey() const override { return "paths.group.none"; }

 private:
  Task<> AddPath();
};

}  // namespace Quelt::Creator
