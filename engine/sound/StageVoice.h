#pragma once
#include "base/Only.h"
#include "engine/scene/Node.h"

// Marks sounds that belong to a play in the scene. While a film of it is shown, the film's camera is the ear for them;
// all other sounds are heard from where the listener is.
class StageVoice final : public Component {
 public:
  static inline Only<Node> ear;  // none: that of everything else
};
