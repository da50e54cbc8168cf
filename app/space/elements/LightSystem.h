#pragma once
#include <string_view>

#include "base/Math.h"

// Scene documents say where the foot of a lamp stands. In the room its element stands where the light is.
namespace LightSystem {

Vector3 RecordToRoom(std::string_view type, Vector3 saved, const Quaternion& rotation, Vector3 scale);
Vector3 RoomToRecord(std::string_view type, Vector3 place, const Quaternion& rotation, Vector3 scale);

}  // namespace LightSystem
