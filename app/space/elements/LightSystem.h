#pragma once
#include "engine/render/Light.h"

class RuntimeMadeObject;
struct SentBy;

// Lets anybody in the room change a lamp that stands there.
class LightSystem final : public Component {
 public:
  static constexpr float AngleShare = 3.1415927f;               // records have degrees times this
  static constexpr float UsualAngle = 60;                       // degrees
  static void Aim(Light& light);                                // suns and spots shine down
  static std::optional<int32_t> TypeOf(std::string_view name);  // its number in the room
  // Scene documents say where the foot of a lamp stands. In the room its element stands where the light is.
  static Vector3 RecordToRoom(std::string_view type, Vector3 saved, const Quaternion& rotation, Vector3 scale);
  static Vector3 RoomToRecord(std::string_view type, Vector3 place, const Quaternion& rotation, Vector3 scale);
  void OnCreate() override;
  void OnFrame() override;

 private:
  RuntimeMadeObject& element() const;
  Light* light() const { return node().Below<Light>(); }
  void ChangeType(int32_t type, const SentBy& by);
  void ChangeIntensity(float intensity, const SentBy& by);
  void ChangeColor(const std::string& color, const SentBy& by);
  void ChangeRange(float metres, const SentBy& by);
  void ChangeAngle(float degrees, const SentBy& by);
  bool flickers_ = false;
};
