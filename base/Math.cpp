/*
 * Works out the longer rotation and matrix operations, those too big to stand inline in the
 * header. Rotations are expected at length one, and Looking and Slerp bring their results back to
 * it, so that rounding doesn't pile up. Input without an answer, such as a zero direction or a
 * matrix without an inverse, gives the identity.
 */
#include "base/Math.h"

#include <cstring>

Vector3 Quaternion::ToEuler() const {
  // Rounding can carry the sine a little past 1, for which asin gives no number.
  float pitchSine = std::clamp(2 * (w * x - y * z), -1.0f, 1.0f);
  Vector3 angles;
  if (std::abs(pitchSine) > 0.99999f) {  // straight up or down: yaw and roll turn about the same line
    angles = {std::copysign(Pi / 2, pitchSine), std::atan2(2 * (w * y - x * z), 1 - 2 * (y * y + z * z)), 0};
  } else {
    angles = {std::asin(pitchSine), std::atan2(2 * (w * y + x * z), 1 - 2 * (x * x + y * y)),
              std::atan2(2 * (w * z + x * y), 1 - 2 * (x * x + z * z))};
  }
  for (int axis = 0; axis < 3; ++axis) {
    float degrees = angles[axis] * ToDegrees;
    // -90 becomes 270, but a rounding error such as -0.00005 becomes 0 rather than 359.99995.
    angles[axis] = degrees < 0 ? (degrees > -1e-4f ? 0 : degrees + 360) : degrees;
  }
  return angles;
}

Quaternion Quaternion::Looking(Vector3 forward, Vector3 up) {
  Vector3 z = forward.Unit();
  if (z == Vector3{}) return {};
  Vector3 x = Cross(up, z).Unit();
  // `up` is zero or along the view, so another helper must do: Up, or Forward where the view is
  // nearly vertical.
  if (x == Vector3{}) x = Cross(std::abs(z.y) < 0.9f ? Up : Forward, z).Unit();
  Vector3 y = Cross(z, x);
  // x, y and z are the columns of the rotation. The branches avoid dividing by a component near 0,
  // which would swell rounding errors. Looking straight back gives x.x = z.z = -1 and y.y = 1: the
  // trace is -1, s is 4, and the result is (0, 1, 0, 0), a half turn about Up.
  float trace = x.x + y.y + z.z;
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    return Quaternion{(y.z - z.y) / s, (z.x - x.z) / s, (x.y - y.x) / s, s / 4}.Unit();
  }
  if (x.x > y.y && x.x > z.z) {
    float s = std::sqrt(1 + x.x - y.y - z.z) * 2;
    return Quaternion{s / 4, (x.y + y.x) / s, (z.x + x.z) / s, (y.z - z.y) / s}.Unit();
  }
  if (y.y > z.z) {
    float s = std::sqrt(1 + y.y - x.x - z.z) * 2;
    return Quaternion{(x.y + y.x) / s, s / 4, (y.z + z.y) / s, (z.x - x.z) / s}.Unit();
  }
  float s = std::sqrt(1 + z.z - x.x - y.y) * 2;
  return Quaternion{(z.x + x.z) / s, (y.z + z.y) / s, s / 4, (x.y - y.x) / s}.Unit();
}

Quaternion Quaternion::Between(Vector3 from, Vector3 to) {
  from = from.Unit();
  to = to.Unit();
  float cosine = Dot(from, to);
  // Opposite directions leave no axis, and the sum below would be zero. Any line at right angles
  // serves for the half turn.
  if (cosine < -0.99999f) return Around(Cross(std::abs(from.x) < 0.9f ? Right : Up, from), 180);
  Vector3 axis = Cross(from, to);
  // Adding 1 halves the angle: for a right angle the axis has length 1 and w is 1, so both become
  // 0.707, the sine and cosine of 45 degrees.
  return Quaternion{axis.x, axis.y, axis.z, 1 + cosine}.Unit();
}

float Angle(Quaternion a, Quaternion b) {
  // q and -q are the same rotation, hence the absolute value. Less than about 0.16 degrees counts
  // as no angle.
  float cosine = std::min(std::abs(Dot(a, b)), 1.0f);
  return cosine > 0.999999f ? 0 : 2 * std::acos(cosine) * ToDegrees;
}

Quaternion Slerp(Quaternion from, Quaternion to, float share) {
  // Changing the sign takes the shorter of the two ways round.
  float cosine = Dot(from, to), sign = cosine < 0 ? -1.0f : 1.0f;
  cosine *= sign;
  float a = 1 - share, b = share;
  // Nearly equal rotations are blended straight, since the sine would be close to 0; Unit() mends
  // the length.
  if (cosine < 0.9995f) {
    float angle = std::acos(cosine), sine = std::sin(angle);
    a = std::sin(a * angle) / sine;
    b = std::sin(b * angle) / sine;
  }
  b *= sign;
  return Quaternion{from.x * a + to.x * b, from.y * a + to.y * b, from.z * a + to.z * b, from.w * a + to.w * b}.Unit();
}

Matrix4 Matrix4::operator*(const Matrix4& o) const {
  using Column = float __attribute__((vector_size(16)));  // worked out at once: this is what frames do most
  Column columns[4];
  std::memcpy(columns, m.data(), sizeof columns);
  Matrix4 result;
  for (size_t at = 0; at < 16; at += 4) {
    const Column made =
        columns[0] * o.m[at] + columns[1] * o.m[at + 1] + columns[2] * o.m[at + 2] + columns[3] * o.m[at + 3];
    std::memcpy(&result.m[at], &made, sizeof made);
  }
  return result;
}

Matrix4 Matrix4::Inverse() const {
  float s0 = m[0] * m[5] - m[1] * m[4], s1 = m[0] * m[6] - m[2] * m[4], s2 = m[0] * m[7] - m[3] * m[4];
  float s3 = m[1] * m[6] - m[2] * m[5], s4 = m[1] * m[7] - m[3] * m[5], s5 = m[2] * m[7] - m[3] * m[6];
  float c5 = m[10] * m[15] - m[11] * m[14], c4 = m[9] * m[15] - m[11] * m[13], c3 = m[9] * m[14] - m[10] * m[13];
  float c2 = m[8] * m[15] - m[11] * m[12], c1 = m[8] * m[14] - m[10] * m[12], c0 = m[8] * m[13] - m[9] * m[12];
  float determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
  // This is the identity, not zeros.
  if (determinant == 0) return {};
  float d = 1 / determinant;
  return {{(m[5] * c5 - m[6] * c4 + m[7] * c3) * d, (-m[1] * c5 + m[2] * c4 - m[3] * c3) * d,
           (m[13] * s5 - m[14] * s4 + m[15] * s3) * d, (-m[9] * s5 + m[10] * s4 - m[11] * s3) * d,
           (-m[4] * c5 + m[6] * c2 - m[7] * c1) * d, (m[0] * c5 - m[2] * c2 + m[3] * c1) * d,
           (-m[12] * s5 + m[14] * s2 - m[15] * s1) * d, (m[8] * s5 - m[10] * s2 + m[11] * s1) * d,
           (m[4] * c4 - m[5] * c2 + m[7] * c0) * d, (-m[0] * c4 + m[1] * c2 - m[3] * c0) * d,
           (m[12] * s4 - m[13] * s2 + m[15] * s0) * d, (-m[8] * s4 + m[9] * s2 - m[11] * s0) * d,
           (-m[4] * c3 + m[5] * c1 - m[6] * c0) * d, (m[0] * c3 - m[1] * c1 + m[2] * c0) * d,
           (-m[12] * s3 + m[13] * s1 - m[14] * s0) * d, (m[8] * s3 - m[9] * s1 + m[10] * s0) * d}};
}

float Matrix4::Determinant3() const {
  return m[0] * (m[5] * m[10] - m[6] * m[9]) - m[4] * (m[1] * m[10] - m[2] * m[9]) + m[8] * (m[1] * m[6] - m[2] * m[5]);
}

Matrix4 Matrix4::Pose(Vector3 place, Quaternion q, Vector3 scale) {
  // Scales first, then turns, then moves. q must have length one, or it would scale as well.
  float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z, xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z;
  float wx = q.w * q.x, wy = q.w * q.y, wz = q.w * q.z;
  return {{(1 - 2 * (yy + zz)) * scale.x, 2 * (xy + wz) * scale.x, 2 * (xz - wy) * scale.x, 0, 2 * (xy - wz) * scale.y,
           (1 - 2 * (xx + zz)) * scale.y, 2 * (yz + wx) * scale.y, 0, 2 * (xz + wy) * scale.z, 2 * (yz - wx) * scale.z,
           (1 - 2 * (xx + yy)) * scale.z, 0, place.x, place.y, place.z, 1}};
}

Bounds Bounds::Transformed(const Matrix4& by) const {
  // Otherwise a default box, whose center and size come out as zero, would become a point.
  if (Empty()) return {};
  Vector3 center = by.Point(this->center()), half = size() * 0.5f, extent;
  for (int row = 0; row < 3; ++row) {
    // The absolute values add up to the farthest reach of a corner: a cube with half size 1,
    // turned 45 degrees about y, gets 1.414 along x and z.
    extent[row] = std::abs(by(row, 0)) * half.x + std::abs(by(row, 1)) * half.y + std::abs(by(row, 2)) * half.z;
  }
  return {center - extent, center + extent};
}
