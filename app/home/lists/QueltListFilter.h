#pragma once
#include <set>

#include "app/interface/widgets/lists/QueltListSources.h"
#include "engine/interface/controls/DropDown.h"

class QueltSpaceScene;

namespace Quelt::UI {

// Orders a list, and leaves out of it what runs on other devices. What feeds the list orders it, if it can; else the
// rows are sorted by their titles.
class QueltListFilter final : public Component {
 public:
  using Order = ListOrder;
  enum class Platform : int32_t { Any, ThisDevice, Pc, Mobile, Vr };
  Ref<Node> content;
  Ref<DropDown> orderControl, platformControl;  // with their options in the order of the values above
  Order order = Order::Default;
  Platform platform = Platform::Any;

  void OnOrder(int value);
  void OnPlatform(int value);
  void Apply();
  bool Matches(const Node& row) const;
  static std::string Title(const Node& row);
  static bool Here(const QueltSpaceScene& space);

  void OnEnable() override;
  void OnLateFrame() override;

 private:
  Order appliedToSource_ = Order::Default;
  int lastSeen_ = -1;                // children at the last application
  Live<std::set<uint32_t>> hidden_;  // rows that it has hidden, by id
};

}  // namespace Quelt::UI
