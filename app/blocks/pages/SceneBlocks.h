#pragma once
#include <span>
#include <string_view>

#include "base/PerRun.h"
#include "rooms/RoomView.h"

// Tells which blocks stand in the scripts of the open scene. What a learner's device does in the name of a script
// counts only if there is such a block: a changed program could say anything.
namespace SceneBlocks {

// Also in pages that don't run, and blocks that cause the same (see ScriptEffects::Causes).
bool HasAny(std::span<const std::string_view> types);
// The same for blocks that name a certain thing, by one of its names: "does a script start this quiz?" What a block
// finds out only when it runs may be any thing.
bool HasFor(std::span<const std::string_view> types, std::span<const std::string> names);
// Whether somebody may do it without such a block. Said by whoever knows the people; until then, nobody.
inline PerRun<bool (*)(const RoomPlayer* by)> mayDecide{nullptr};
bool Allow(const RoomPlayer* by, std::span<const std::string_view> types);
inline bool Allow(const SentBy& by, std::span<const std::string_view> types) {
  return !by.play || Allow(by.sender, types);
}

}  // namespace SceneBlocks
