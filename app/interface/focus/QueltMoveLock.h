#pragma once
#include "base/Object.h"

// Windows that take over the screen hold the player still while they are open, and the view too if they like.
// Whoever is destroyed lets go.
class QueltMoveLock {
 public:
  static void Hold(const Object* owner, bool look = false);
  static void Drop(const Object* owner);
  static bool Held();
  static bool LookHeld();
  static void Forget();
};

// The space key, while a window uses it and a moment longer, so that the player does not jump.
class QueltKeyClaims {
 public:
  static void ListenSpace();  // in each frame in which it would be heard
  static void UsedSpace();
  static bool SpaceTaken();
};
