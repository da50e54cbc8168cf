#pragma once
#include <span>
#include <string_view>

#include "rooms/RoomView.h"

// Tells which blocks stand in the scripts of the open scene. What a learner's device does in the name of a script
// counts only if there is such a block: a changed program could say anything.
namespace SceneBlocks {

bool HasAny(std::span<const std::string_view> types);  // also in pages that don't run
inline bool Allow(const SentBy& by, std::span<const std::string_view> types) { return !by.play || HasAny(types); }

}  // namespace SceneBlocks
