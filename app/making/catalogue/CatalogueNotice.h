#pragma once
#include "base/Action.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Stands in the middle of a page of the catalogue while there is nothing else to show: it loads, nothing was found, or
// it can't be read. Its button is the way out of that.
class CatalogueNotice final : public Component {
 public:
  enum class Way : uint8_t { None, Retry, ShowAll };
  static CatalogueNotice& Build(Node& page, Action<> retry, Action<> showAll = {});
  void Say(std::string_view key, Way out = Way::None);  // no key: it goes

 private:
  Ref<Image> sign_;
  Ref<Label> words_;
  Ref<Node> retry_, all_;
};

}  // namespace Quelt::UI
