#pragma once
#include "base/Math.h"
#include "engine/scene/Component.h"

// On a wall of glass and on characters: one reads the names of those who stand behind.
class LetsNamesPast final : public Component {
 public:
  // Whether one can read a sign from there: people hide none either. What stands just before it doesn't count.
  static bool Between(Vector3 eye, Vector3 sign, float before);
};
