#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Task.h"
#include "engine/render/Material.h"

// The materials of the ground, and things that are clad in it.
struct GroundPreset {
  std::string id, labelKey;
  float tileMetres = 4;  // after which its picture repeats
  float gloss = 0.3f;
  float drift = 0;                                 // of its pictures a second: water flows
  float bump = 0.4f, patches = 0.08f, second = 0;  // in the open: how uneven, how blotchy, how much of a second reading
  Color colour;                                    // of all of it, seen from afar
  bool Moves() const { return drift > 0; }
  float FlowMetres() const { return drift * tileMetres; }  // a second
};

// A sky over open ground, with its sun and its haze.
struct SkyPreset {
  std::string id, labelKey;
  float sunYaw = 0, sunPitch = 0;  // degrees: where it stands, and how high
  Color sunColour;
  float sunStrength = 1;
  Color fogColour;  // as it is seen, and with it the sky at its lower edge
  float fogDensity = 0;
  float soft = 1;                          // how much of its light surfaces get
  Color least;                             // a white surface in the shade is never darker
  Color groundShare;                       // of the soft light: at night the ground stays darker than faces
  Quaternion Sun(float turned = 0) const;  // the way it shines
};

class SceneLookPresets {
 public:
  static constexpr std::string_view DefaultSky = "day", DefaultGround = "slab";
  static const std::vector<SkyPreset>& Skies();      // as people are offered them
  static const SkyPreset& Sky(std::string_view id);  // the first, where none goes by that
  // All of it, worked out for each pixel: for cubes that frames then read.
  static Own<Material> SkyMaterial(const SkyPreset& sky);
  static const std::vector<GroundPreset>& Grounds();       // as people are offered them
  static const GroundPreset& Ground(std::string_view id);  // the first, where none goes by that
  // The same for all who have it at a time: whoever changes it copies it. Drawn beside the main thread.
  static Task<Own<Material>> GroundMaterial(std::string id);
  // The same for the open ground itself.
  static Task<Own<Material>> OpenGroundMaterial(std::string id);
};
