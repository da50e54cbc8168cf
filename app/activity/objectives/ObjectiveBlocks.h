#pragma once
#include <string_view>
#include <vector>

class RoomPlayer;

namespace Quelt::Creator {

// Blocks that change lists of tasks, and triggers that hear of them.
void RegisterObjectiveBlocks();

// A short hint from a script, for these people; {null} is oneself, outside a room.
struct ScriptHint {
  static void Show(std::string_view words, const std::vector<RoomPlayer*>& people);
  static void Boot();
};

}  // namespace Quelt::Creator
