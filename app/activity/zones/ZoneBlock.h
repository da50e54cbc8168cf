#pragma once
#include <array>

#include "app/interface/kit/LocText.h"
#include "base/Math.h"

namespace Quelt::Creator {

// Where a zone is, in metres: it stands on its origin, and no scale changes it.
struct ZoneShape {
  static constexpr const char *Box = "box", *Cylinder = "cylinder", *Floor = "floor", *Sphere = "sphere";
  static constexpr std::array All{Box, Cylinder, Floor, Sphere};  // as its makers may choose; an unknown one is a box
  static constexpr float Below = 0.05f;  // metres from its ground down to where it begins, except a sphere

  std::string kind = Box;
  std::vector<float> size{4, 4, 3};  // of a box: width, depth, height
  float radius = 2, height = 3;
  std::vector<std::vector<float>> corners;  // of a floor: x and z
  FIELDS(kind, size, radius, height, corners)

  Vector3 BoxSize() const;  // width, height, depth
  void SetBoxSize(Vector3 size);
  std::vector<Vector2> Corners() const;
  void SetCorners(const std::vector<Vector2>& places);
  static float Round(float metres);  // to centimetres

  float Height() const;
  std::vector<Vector2> Outline() const;
};

// The same, ready for many questions. All places are seen from the zone.
class ZoneRegion {
 public:
  explicit ZoneRegion(const ZoneShape& shape = {});
  bool Contains(Vector3 place) const;
  bool Crossed(Vector3 from, Vector3 to) const;  // somebody who goes straight there passes through it
  Vector3 NearestOutside(Vector3 place, float margin) const;
  const std::vector<Vector2>& outline() const { return outline_; }
  float height() const { return height_; }
  float Area() const;
  float Reach() const { return reach_; }  // no place in it is farther from its origin

 private:
  enum class Kind : uint8_t { Box, Cylinder, Floor, Sphere };
  Kind kind_ = Kind::Box;
  Vector2 half_;
  float radius_ = 0, height_ = 0, reach_ = 0;
  std::vector<Vector2> outline_;
};

struct VoiceEffect {
  static constexpr const char *Flat = "flat", *Fade = "fade";
  static constexpr int First = 2, Last = 255;  // groups that zones may have: 0 and 1 belong to the room
  bool on = false;
  std::string falloff = Flat;  // whether one hears others the same from afar
  bool adminListen = true;     // hosts outside all such zones hear it too
  int group = 0;
  bool Works() const { return group >= First && group <= Last; }
  FIELDS(on, falloff, adminListen, group)
};

struct MessageEffect {
  static constexpr const char *Title = "title", *Note = "note", *Once = "once", *Always = "always";
  static constexpr int TitleLength = 60, LineLength = 140;
  bool on = false;
  LocText title, line;
  std::string style = Title, show = Once;
  FIELDS(on, title, line, style, show)
};

struct AmbientEffect {
  static constexpr const char *Lower = "lower", *Keep = "keep", *Pause = "pause";
  static constexpr std::array Fades{0.5f, 1.0f, 1.5f, 2.0f, 3.0f};  // seconds to choose from
  bool on = false;
  std::optional<std::string> sound, soundName;
  float volume = 0.5f, fade = 1.5f;
  std::string music = Lower;
  FIELDS(on, UnlessNull(sound), UnlessNull(soundName), volume, fade, music)
};

struct KeepOutEffect {
  static constexpr const char *Closed = "closed", *Open = "open", *Pass = "pass", *Same = "same";
  static constexpr int MessageLength = 140;
  bool on = false;
  std::string starts = Closed;
  LocText message;
  std::string admins = Pass;  // whether hosts may go in all the same
  FIELDS(on, starts, message, admins)
};

struct ZoneEffects {
  VoiceEffect voice;
  MessageEffect message;
  AmbientEffect ambient;
  KeepOutEffect keepOut;
  FIELDS(voice, message, ambient, keepOut)
};

// The settings of a zone.
struct ZoneBlock {
  static constexpr const char *Players = "players", *Characters = "characters", *Objects = "objects";
  static constexpr const char *Hidden = "none", *OnFloor = "floor", *Outlined = "outline";
  std::string name;
  bool on = true;
  ZoneShape shape;
  std::vector<std::string> notices{Players};
  std::string shown = Hidden;  // to those who play
  ZoneEffects effects;
  bool Notices(std::string_view kind) const;
  FIELDS(name, on, shape, notices, shown, effects)
};

}  // namespace Quelt::Creator
