#include "app/space/elements/LightSystem.h"

#include "base/Text.h"

namespace {

// From the foot of a lamp to its light.
Vector3 Offset(std::string_view type, const Quaternion& rotation, Vector3 scale) {
  struct Lamp {
    std::string_view type;
    Vector3 light;
  };
  static constexpr Lamp Lamps[] = {{"spotlight", {-2.657f, 4.71f, -0.01f}},  // a street lamp
                                   {"pointlight", {0, 3.572f, 0}},           // one of a park
                                   {"rectarealight", {0, 0.1f, 0}}};         // a bulb
  const std::string known = Text::Lower(type);
  for (const Lamp& lamp : Lamps) {
    if (lamp.type == known)
      return rotation * Vector3{lamp.light.x * scale.x, lamp.light.y * scale.y, lamp.light.z * scale.z};
  }
  return {};
}

}  // namespace

Vector3 LightSystem::RecordToRoom(std::string_view type, Vector3 saved, const Quaternion& rotation, Vector3 scale) {
  return saved + Offset(type, rotation, scale);
}

Vector3 LightSystem::RoomToRecord(std::string_view type, Vector3 place, const Quaternion& rotation, Vector3 scale) {
  return place - Offset(type, rotation, scale);
}
