#pragma once
#include "engine/scene/Component.h"

class ElementText;

// Words are nothing that one bumps into. Where they can be clicked, a plate of their size takes the clicks; it carries
// nothing and stands in nobody's way.
class ClickPlate final : public Component {
 public:
  static void Fit(ElementText& words);
};
