#pragma once
#include "base/Action.h"
#include "engine/scene/Node.h"

class ScrollView;

namespace Quelt::Creator {

// Has a page built anew that others may be using: what `CreatorUI::Refill` and `CreatorModal::Refill` do. It happens
// again when the language or the size of words changes: lists of choices can't change their words by themselves, and
// some pages leave out what large words leave no room for.
class PageRefill final : public Component {
 public:
  // Clears the parts and calls `build`, as soon as nobody uses the page. Of several wishes the last one counts.
  static void Ask(Node& page, std::vector<Node*> parts, const Action<>& build);
  // To where the content of a list stood before somebody else filled it anew.
  static void ScrollBack(ScrollView& list, Vector2 place);
  void OnCreate() override;
  void OnFrame() override;

 private:
  static void Fill(const std::vector<Node*>& parts, const Action<>& build);
  void FillNow();
  void Renew();
  std::vector<Ref<Node>> parts_;
  Action<> build_;      // what waits, if anything
  Action<> last_;       // what built the page that is seen
  Ref<Node> itsFirst_;  // the first thing on it: gone, once somebody else has filled the page
};

}  // namespace Quelt::Creator
