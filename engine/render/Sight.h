#pragma once
#include "base/Math.h"

class Camera;

// From where something is drawn: a camera, or the sun for its shadows. World to view is left-handed, z forward;
// the projection makes depths from -1 to 1.
struct Sight {
  Matrix4 view, projection, toClip;
  Vector3 eye, forward;
  uint32_t layers = ~0u;
  Camera* camera = nullptr;
  bool mirrored = false;  // shows everything the other way round
  Vector4 planes[6];      // inwards: left, right, below, above, near, far

  void Set(const Matrix4& toView, const Matrix4& toPicture);
  void SetPlanes(const Matrix4& toPicture);
  // False only for what can't be seen.
  bool Sees(const Bounds& bounds) const {
    Vector3 center = bounds.center(), half = (bounds.max - bounds.min) * 0.5f;
    for (const Vector4& plane : planes) {
      float reach = std::abs(plane.x) * half.x + std::abs(plane.y) * half.y + std::abs(plane.z) * half.z;
      if (plane.x * center.x + plane.y * center.y + plane.z * center.z + plane.w < -reach) return false;
    }
    return true;
  }

  static Matrix4 ViewOf(Vector3 place, Quaternion rotation);
  static Matrix4 Perspective(float fieldOfView, float aspect, float near, float far);
  static Matrix4 Flat(float halfWidth, float halfHeight, float near, float far);
};
