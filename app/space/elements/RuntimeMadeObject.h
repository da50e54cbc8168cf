#pragma once
#include <string>

#include "engine/scene/Component.h"

// An element of a scene: whatever its makers have put there.
class RuntimeMadeObject final : public Component {
 public:
  std::string objectApiID;  // the backend's
};
