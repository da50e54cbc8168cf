/*
 * Makes view and projection matrices and derives from them what drawing and culling ask for. Set()
 * is the way in: it stores both matrices, then works out eye, direction, planes and mirroring from
 * them, so these agree until a matrix is changed by hand.
 */
#include "engine/render/Sight.h"

Matrix4 Sight::ViewOf(Vector3 place, Quaternion rotation) {
  Quaternion back = rotation.Inverse();
  return Matrix4::Pose(back * -place, back);
}

// The fourth row copies z into w. With near 1 and far 3, z 1 gives (2 - 3) / 1 = -1 and z 3 gives
// (6 - 3) / 3 = 1. Near and far must differ.
Matrix4 Sight::Perspective(float fieldOfView, float aspect, float near, float far) {
  float scale = 1 / std::tan(fieldOfView * ToRadians / 2);
  Matrix4 made;
  made.m = {scale / aspect,
            0,
            0,
            0,
            0,
            scale,
            0,
            0,
            0,
            0,
            (far + near) / (far - near),
            1,
            0,
            0,
            -2 * far * near / (far - near),
            0};
  return made;
}

Matrix4 Sight::Flat(float halfWidth, float halfHeight, float near, float far) {
  Matrix4 made;
  made.m = {1 / halfWidth,
            0,
            0,
            0,
            0,
            1 / halfHeight,
            0,
            0,
            0,
            0,
            2 / (far - near),
            0,
            0,
            0,
            -(far + near) / (far - near),
            1};
  return made;
}

void Sight::Set(const Matrix4& toView, const Matrix4& toPicture) {
  view = toView;
  projection = toPicture;
  toClip = projection * view;
  Matrix4 back = view.Inverse();
  eye = back.place();
  forward = back.Direction(Forward).Unit();
  SetPlanes(toClip);
  // A flat projection has its depth in the third row, one with perspective in the fourth.
  const Matrix4& m = toClip;
  int deep = projection(3, 3) != 0 ? 2 : 3;
  auto row = [&m](int i) { return Vector3{m(i, 0), m(i, 1), m(i, 2)}; };
  mirrored = Dot(Cross(row(0), row(1)), row(deep)) < 0;
}

// Inside means -w <= x <= w, so fourth row plus first is the left plane, minus the right. They
// aren't of unit length: Sees() scales both sides alike.
void Sight::SetPlanes(const Matrix4& m) {
  for (int i = 0; i < 6; ++i) {
    float sign = i % 2 ? -1.0f : 1.0f;
    int row = i / 2;
    planes[i] = {m(3, 0) + sign * m(row, 0), m(3, 1) + sign * m(row, 1), m(3, 2) + sign * m(row, 2),
                 m(3, 3) + sign * m(row, 3)};
  }
}
