#pragma once
#include "app/space/nodes/ElementText.h"

namespace Quelt::Creator {

// On a name from `CreatorMarkers::Name`: what else there is to say stands behind it only while its thing is chosen, or
// somebody points at it.
class NameWithMore final : public Component {
 public:
  static void Say(ElementText& name, std::string_view words, std::string_view more);
  void Show(bool all);

 private:
  void Write();
  std::string words_, more_;
  bool all_ = false;
};

}  // namespace Quelt::Creator
