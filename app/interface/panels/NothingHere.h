#pragma once
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

struct KeyedWords {
  std::string_view key = {};
  UI::QueltLoc::Arguments arguments = {};
};

// Stands in the middle of a list that shows nothing, and says why: it is being read, nothing was found, or it holds
// nothing yet. What it says changes with the list. Its button is the way out of that.
class NothingHere final : public Component {
 public:
  static NothingHere& Build(Node& list, const Action<>& press);
  void Say(std::string_view icon, const KeyedWords& title, const KeyedWords& line = {});  // each may be empty
  void Offer(std::string_view key, std::string_view icon = {});                           // no key: no button
  void Hide() { node().SetActive(false); }

 private:
  Ref<Image> sign_;
  Ref<Label> title_, line_;
  Ref<UI::QueltButton> way_;
};

}  // namespace Quelt::Creator
