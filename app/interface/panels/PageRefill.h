#pragma once
#include "base/Action.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Has a page built anew that others may be using: what `CreatorUI::Refill` and `CreatorModal::Refill` do.
class PageRefill final : public Component {
 public:
  // Clears the parts and calls `build`, as soon as nobody uses the page. Of several wishes the last one counts.
  static void Ask(Node& page, std::vector<Node*> parts, const Action<>& build);
  void OnFrame() override;

 private:
  static void Fill(const std::vector<Node*>& parts, const Action<>& build);
  std::vector<Ref<Node>> parts_;
  Action<> build_;  // what waits, if anything
};

}  // namespace Quelt::Creator
