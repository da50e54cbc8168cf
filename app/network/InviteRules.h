#pragma once
#include <algorithm>
#include <string>
#include <string_view>

namespace Quelt::Invites {

// What an invitation into a scene may ask for.
class InviteRules {
 public:
  // Whether a room of this name is one that everybody in the scene shares.
  static bool IsRoomOf(std::string_view room, int sceneId) {
    const std::string begin = "scene-" + std::to_string(sceneId) + "-together-";
    if (sceneId < 1 || room.size() > 128 || !room.starts_with(begin)) return false;
    room.remove_prefix(begin.size());
    auto plain = [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return !room.empty() && std::ranges::all_of(room, plain);
  }
};

}  // namespace Quelt::Invites
