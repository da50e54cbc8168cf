#pragma once
#include "app/space/elements/QueltElementProps.h"
#include "engine/scene/Component.h"

// Dresses an element as its properties say: its texts, its sound, its lamps, its picture.
class QueltElementTraits final : public Component {
 public:
  QueltElementProps Props;
  static void Apply(Node& element, std::string_view properties);
  void Adopt(QueltElementProps props);
  void Wear();  // again, when something new came into the element
};
