#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// How a button lies on its ground that is neither coloured nor chosen: on a plate that it shares with other choices, or
// sunken, as the fields are that open a list. Without this it has a plate of its own.
class QueltButtonGround final : public Component {
 public:
  enum class Kind : uint8_t { Shared, Field } kind = Kind::Shared;
};

// For a panel that stands beside the room all the time. Several main buttons meet there, and none of them is the next
// step: they are plain plates with coloured words.
class QueltCalmPanel final : public Component {};

}  // namespace Quelt::UI
