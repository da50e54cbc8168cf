#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

// How far the mouse wheel moves the camera.
struct CameraWheel {
  static inline PerRun<AnyOf<>> Taken;  // the wheel does something else now: it turns what one carries
  static float Turned();                // nothing while it is taken, or scrolls the interface
};
