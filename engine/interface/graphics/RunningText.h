#pragma once
#include "engine/scene/Component.h"

// Beside a label with sentences to read. However wide its box is, its lines have some 75 letters at most: from the end
// of a longer one, the eye doesn't find the next. What has room in a single line may be a third longer.
class RunningText final : public Component {
 public:
  static constexpr float Longest = 36;  // sizes of the font
};
