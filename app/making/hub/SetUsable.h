#pragma once
#include <string_view>

class RoomPlayer;

namespace Quelt::Creator {

// Forbids somebody to use a thing of the space, by its id, or lets them use it again. Their device then knows.
void SetUsable(std::string_view objectId, RoomPlayer* person, bool usable);

}  // namespace Quelt::Creator
