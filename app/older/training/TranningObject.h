#pragma once
#include "base/data/Record.h"

// A thing as it stood when a practice session was kept: one line of the file.
struct TranningObject {
  std::string name;
  float x = 0, y = 0, z = 0, rx = 0, ry = 0, rz = 0, sx = 1, sy = 1, sz = 1;  // in the world; degrees; its own size
  bool gravity = true, isEnv = false, isBoxCollider = true, isTrigger = false;
  std::string link;
  bool isLocalObject = false;          // it shows no file
  std::string myType, additionalData;  // the latter: its record as JSON, or "null"
  FIELDS(name, x, y, z, rx, ry, rz, sx, sy, sz, gravity, isEnv, isBoxCollider, isTrigger, link, isLocalObject, myType,
         additionalData)
};
