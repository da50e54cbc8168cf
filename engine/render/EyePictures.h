#pragma once
#include <span>

#include "base/Event.h"
#include "base/Math.h"
#include "engine/device/RenderTarget.h"

class Camera;

// The picture for one eye of a headset.
struct EyePicture {
  Vector3 position;  // in the world
  Quaternion rotation;
  float left = -1, right = 1, below = -1, above = 1;  // how far it sees, as tangents of the angles from straight ahead
  Own<RenderTarget> target;
};

Matrix4 ProjectionOf(const EyePicture& eye, float near, float far);

// Once a frame, before the eyes get their pictures: what each of them sees in another way, as in a mirror, is drawn
// now.
Event<Camera&, std::span<const EyePicture>>& BeforeDrawingEyes();

// Draws what a camera sees for each eye. What there is to draw is collected once for all of them.
void DrawEyes(Camera& camera, std::span<const EyePicture> eyes);
