#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Task.h"
#include "engine/render/Material.h"

// What the ground can be made of, and things that are clad in it.
struct GroundPreset {
  std::string id, labelKey;
  float tileMetres = 4;  // after which its picture repeats
  float gloss = 0.3f;
  float drift = 0;  // of its pictures a second: water flows
  bool Moves() const { return drift > 0; }
  float FlowMetres() const { return drift * tileMetres; }  // a second
};

class SceneLookPresets {
 public:
  static constexpr std::string_view DefaultGround = "slab";
  static const std::vector<GroundPreset>& Grounds();       // as people are offered them
  static const GroundPreset& Ground(std::string_view id);  // the first, where none goes by that
  // The same for all who have it at a time: whoever changes it copies it. Drawn beside the main thread.
  static Task<Own<Material>> GroundMaterial(std::string id);
};
