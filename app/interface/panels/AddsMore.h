#pragma once
#include "engine/scene/Component.h"

class Box;

namespace Quelt::Creator {

// On a row below a list that offers several ways to add one more: each looks as the only one does elsewhere.
class AddsMore final : public Component {
 public:
  static Box& Row(Node& parent, std::string name);
};

}  // namespace Quelt::Creator
