#pragma once
#include <string>

#include "base/data/Record.h"

// The sky, the ground and the light that the makers of an open space chose. Below 0, or none: as the chosen ground is.
struct SceneLookBlock {
  static constexpr const char* Block = "sceneLook";
  std::string sky = "day", skyTint = "#FFFFFF";
  float skyBright = 1, skyTurn = 0, skyBlur = 0;  // degrees; 0 to 1
  float sun = 1, haze = 1, ambient = 1;           // against what the sky has
  std::string ground = "slab", picture, tint = "#FFFFFF";
  float tile = -1, tileY = -1;  // metres
  float gloss = -1, metal = -1, reflect = 0;
  bool flowOn = true;
  float flow = -1, flowDir = 30, ripple = -1;  // metres a second, degrees
  float size = 1000;                           // metres along each side
  bool shown = true, platform = false;
  FIELDS(sky, skyTint, skyBright, skyTurn, skyBlur, sun, haze, ambient, ground, picture, tint, tile, tileY, gloss,
         metal, reflect, flowOn, flow, flowDir, ripple, size, shown, platform)
  bool operator==(const SceneLookBlock&) const = default;
};
