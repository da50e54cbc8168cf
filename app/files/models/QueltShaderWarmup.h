#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"

class Camera;
class Material;
template <class T>
class Own;

// Draws the room once in every direction while the loading cover hides it. So nothing has to be made ready when people
// first look around.
class QueltShaderWarmup {
 public:
  static constexpr int Size = 256;  // pixels
  static Task<> Sweep(float mostSeconds);
  // Whoever shows something later that isn't in the room yet lets this eye draw it with its first picture.
  static inline PerRun<Event<Camera&>> Begins;
  static void TryOn(Camera& eye, const Own<Material>& paint);  // what things and bodies wear later
};
