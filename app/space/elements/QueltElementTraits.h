#pragma once
#include "app/space/elements/media/ElementMedia.h"

// Dresses an element as its properties say: its texts, its lamps, its picture, and what plays in it.
class QueltElementTraits final : public ElementMedia {
 public:
  static void Apply(Node& element, std::string_view properties);
  void Adopt(QueltElementProps props);
  void Wear();  // again, when something new came into the element
};
