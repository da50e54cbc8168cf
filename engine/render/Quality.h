#pragma once
#include <span>
#include <string_view>

#include "base/Event.h"

// How much the device is asked to do, in nine named levels: "Phone Low" to "Headset High".
namespace Quality {

struct Level {
  std::string_view name;
  int samples;           // for smooth edges
  int shadowSize;        // pixels along a side of the sun's map; 0: the sun throws no shadows
  float shadowDistance;  // metres from the camera, unless the space has a shadow box: then within that
  float detail;          // of things, against their size on the screen
  bool plainLight;       // softer edges of shadows, sheen and gloss are left out
  bool movingShadows;    // people throw shadows too; else only what stands still does, drawn once
};

std::span<const Level> Levels();
const Level& Now();
int Index();
bool Set(std::string_view name);  // false, and nothing changes, if there is none of that name
Event<>& changed();

}  // namespace Quality
