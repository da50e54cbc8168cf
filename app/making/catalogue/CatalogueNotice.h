#pragma once
#include "base/Action.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Stands in the middle of a page of the catalogue while there is nothing else to show: it loads, nothing was found, or
// it can't be read and one may try again.
class CatalogueNotice final : public Component {
 public:
  static CatalogueNotice& Build(Node& page, Action<> retry);
  void Say(std::string_view key, bool mayRetry = false);  // no key: it goes

 private:
  Ref<Label> words_;
  Ref<Node> retry_;
};

}  // namespace Quelt::UI
