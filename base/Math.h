/*
 * Small value types with their arithmetic inline, while the longer work is done in base/Math.cpp.
 * Default vectors are zero, default rotations and matrices change nothing, and a default box is
 * empty. Place, rotation and scale go through Pose into a Matrix4, which is then applied with
 * Point or Direction, depending on whether the place counts. Comparison with == is exact, so
 * values that differ only by rounding are unequal.
 */
#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>

// Vectors, rotations and matrices of a left-handed world: x right, y up, z forward, metres.
// Angles are in degrees where a name says nothing; a positive pitch looks down, a positive yaw turns right.

inline constexpr float Pi = 3.14159265358979f;
inline constexpr float ToRadians = Pi / 180.0f;
inline constexpr float ToDegrees = 180.0f / Pi;

// `share` isn't limited, so values outside 0 to 1 go on beyond the ends.
inline float Lerp(float from, float to, float share) { return from + (to - from) * share; }
inline float Clamp01(float value) { return std::clamp(value, 0.0f, 1.0f); }
// The slope is 0 at both ends. From 0 to 10, the value 2.5 has the share 0.25 and gives 0.0625 *
// 2.5 = 0.156. `from` may lie above `to`, but must not equal it, as that divides by zero.
inline float SmoothStep(float from, float to, float value) {
  float share = Clamp01((value - from) / (to - from));
  return share * share * (3 - 2 * share);
}

// Goes after a goal that may move, quick at first and never past it; `speed` is remembered between the frames.
inline float Pursue(float value, float goal, float& speed, float smoothing, float time) {
  // A critically damped spring. `fade` stands in for exp(-x): a smoothing of 0.5 and a time of
  // 0.25 make x = 1 and fade = 1 / 2.715 = 0.368. `smoothing` must be above 0.
  float omega = 2 / smoothing, x = omega * time, fade = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
  // Worked out before `speed` changes, since the new speed and the new value both build on the old
  // one.
  float away = value - goal, push = (speed + omega * away) * time;
  speed = (speed - omega * push) * fade;
  return goal + (away + push) * fade;
}
// The same turn, from -180 up to 180.
inline float WrapDegrees(float degrees) { return degrees - 360 * std::floor((degrees + 180) / 360); }
// From 0 up to 360: floor rounds downwards, so -90 gives -90 + 360 = 270.
inline float PositiveDegrees(float degrees) { return degrees - 360 * std::floor(degrees / 360); }

struct Vector2 {
  float x = 0, y = 0;
  bool operator==(const Vector2&) const = default;
  Vector2 operator+(Vector2 o) const { return {x + o.x, y + o.y}; }
  Vector2 operator-(Vector2 o) const { return {x - o.x, y - o.y}; }
  Vector2 operator*(Vector2 o) const { return {x * o.x, y * o.y}; }
  Vector2 operator*(float s) const { return {x * s, y * s}; }
  Vector2 operator/(float s) const { return {x / s, y / s}; }
  Vector2 operator-() const { return {-x, -y}; }
  Vector2& operator+=(Vector2 o) { return *this = *this + o; }
  Vector2& operator-=(Vector2 o) { return *this = *this - o; }
  Vector2& operator*=(float s) { return *this = *this * s; }
  float operator[](int axis) const { return axis ? y : x; }
  float& operator[](int axis) { return axis ? y : x; }
  float Length() const { return std::sqrt(x * x + y * y); }
};
inline float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
inline Vector2 Lerp(Vector2 from, Vector2 to, float share) { return from + (to - from) * share; }

struct Vector3 {
  float x = 0, y = 0, z = 0;
  bool operator==(const Vector3&) const = default;
  Vector3 operator+(Vector3 o) const { return {x + o.x, y + o.y, z + o.z}; }
  Vector3 operator-(Vector3 o) const { return {x - o.x, y - o.y, z - o.z}; }
  Vector3 operator*(Vector3 o) const { return {x * o.x, y * o.y, z * o.z}; }
  Vector3 operator*(float s) const { return {x * s, y * s, z * s}; }
  Vector3 operator/(float s) const { return {x / s, y / s, z / s}; }
  Vector3 operator-() const { return {-x, -y, -z}; }
  Vector3& operator+=(Vector3 o) { return *this = *this + o; }
  Vector3& operator-=(Vector3 o) { return *this = *this - o; }
  Vector3& operator*=(float s) { return *this = *this * s; }
  float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  float LengthSquared() const { return x * x + y * y + z * z; }
  float Length() const { return std::sqrt(LengthSquared()); }
  // The same direction with length one; zero for a vector without a direction.
  Vector3 Unit() const {
    float length = Length();
    // The zero is exact, so callers can compare with Vector3{}, as Quaternion::Looking does.
    return length > 1e-9f ? *this / length : Vector3{};
  }
};
inline Vector3 operator*(float s, Vector3 v) { return v * s; }
inline float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
// The order counts: Cross(Up, Forward) is Right, and the other way round it is -Right. Parallel
// vectors give zero.
inline Vector3 Cross(Vector3 a, Vector3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline Vector3 Lerp(Vector3 from, Vector3 to, float share) { return from + (to - from) * share; }
inline float Distance(Vector3 a, Vector3 b) { return (a - b).Length(); }
inline Vector3 Min(Vector3 a, Vector3 b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}; }
inline Vector3 Max(Vector3 a, Vector3 b) { return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}; }
inline constexpr Vector3 Up{0, 1, 0}, Right{1, 0, 0}, Forward{0, 0, 1}, One{1, 1, 1};

struct Vector4 {
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Vector4&) const = default;
};

// Components from 0 to 1, in display values (sRGB), not linear light.
struct Color {
  float r = 0, g = 0, b = 0, a = 1;
  bool operator==(const Color&) const = default;
  Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  // Red is the highest of the three bytes: 0xFF8000 gives 1, 0.502 and 0. Bits above the lowest 24
  // are ignored.
  static constexpr Color Hex(uint32_t rgb, float alpha = 1) {
    return {static_cast<float>(rgb >> 16 & 255) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
            static_cast<float>(rgb & 255) / 255, alpha};
  }
};
inline Color operator*(Color a, Color b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
inline Color Lerp(Color from, Color to, float share) {
  return {Lerp(from.r, to.r, share), Lerp(from.g, to.g, share), Lerp(from.b, to.b, share), Lerp(from.a, to.a, share)};
}
inline float ToLinear(float display) {
  return display <= 0.04045f ? display / 12.92f : std::pow((display + 0.055f) / 1.055f, 2.4f);
}
// Undoes ToLinear; the two limits belong together, as 0.0031308 * 12.92 is 0.04045.
inline float ToDisplay(float linear) {
  return linear <= 0.0031308f ? linear * 12.92f : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

struct Quaternion {
  float x = 0, y = 0, z = 0, w = 1;
  bool operator==(const Quaternion&) const = default;
  Quaternion operator*(Quaternion o) const {
    return {w * o.x + x * o.w + y * o.z - z * o.y, w * o.y + y * o.w + z * o.x - x * o.z,
            w * o.z + z * o.w + x * o.y - y * o.x, w * o.w - x * o.x - y * o.y - z * o.z};
  }
  // Needs length one. For 90 degrees about Up, y and w are 0.707: Forward gets twice = (1.414, 0,
  // 0), and the sum is Forward + Right - Forward = Right.
  Vector3 operator*(Vector3 v) const {
    Vector3 axis{x, y, z}, twice = Cross(axis, v) * 2;
    return v + twice * w + Cross(axis, twice);
  }
  // Needs length one, where turning the axis round undoes the rotation.
  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  Quaternion Unit() const {
    float length = std::sqrt(x * x + y * y + z * z + w * w);
    return length > 1e-12f ? Quaternion{x / length, y / length, z / length, w / length} : Quaternion{};
  }
  static Quaternion Around(Vector3 axis, float degrees) {
    // A quaternion holds half the angle, as it acts on a vector from both sides. The axis may have
    // any length but zero.
    float half = degrees * ToRadians / 2;
    axis = axis.Unit() * std::sin(half);
    return {axis.x, axis.y, axis.z, std::cos(half)};
  }
  // Rolls about z first, then pitches about x, then yaws about y.
  static Quaternion Euler(Vector3 degrees) {
    // ToEuler takes the angles apart in this same order, so the two must change together.
    return Around(Up, degrees.y) * Around(Right, degrees.x) * Around(Forward, degrees.z);
  }
  Vector3 ToEuler() const;  // each from 0 up to 360
  static Quaternion Looking(Vector3 forward, Vector3 up = Up);
  static Quaternion Between(Vector3 from, Vector3 to);
};
inline float Dot(Quaternion a, Quaternion b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
float Angle(Quaternion a, Quaternion b);
Quaternion Slerp(Quaternion from, Quaternion to, float share);

// Columns one after another: the fourth column is the place. `a * b` applies b first.
struct Matrix4 {
  std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  bool operator==(const Matrix4&) const = default;
  // Columns come first in the index: (0, 3) is m[12], the x of the place.
  float& operator()(int row, int column) { return m[static_cast<size_t>(column * 4 + row)]; }
  float operator()(int row, int column) const { return m[static_cast<size_t>(column * 4 + row)]; }
  Matrix4 operator*(const Matrix4& o) const;
  Vector4 operator*(Vector4 v) const {
    return {m[0] * v.x + m[4] * v.y + m[8] * v.z + m[12] * v.w, m[1] * v.x + m[5] * v.y + m[9] * v.z + m[13] * v.w,
            m[2] * v.x + m[6] * v.y + m[10] * v.z + m[14] * v.w, m[3] * v.x + m[7] * v.y + m[11] * v.z + m[15] * v.w};
  }
  // Takes w as 1 and leaves out the fourth row, so a projection needs the operator above and a
  // division by w.
  Vector3 Point(Vector3 v) const {
    return {m[0] * v.x + m[4] * v.y + m[8] * v.z + m[12], m[1] * v.x + m[5] * v.y + m[9] * v.z + m[13],
            m[2] * v.x + m[6] * v.y + m[10] * v.z + m[14]};
  }
  // Takes w as 0, so the place has no effect. Scale still has, so a unit vector may not stay one.
  Vector3 Direction(Vector3 v) const {
    return {m[0] * v.x + m[4] * v.y + m[8] * v.z, m[1] * v.x + m[5] * v.y + m[9] * v.z,
            m[2] * v.x + m[6] * v.y + m[10] * v.z};
  }
  Vector3 place() const { return {m[12], m[13], m[14]}; }
  Matrix4 Inverse() const;     // of any matrix that has one
  float Determinant3() const;  // below 0: it mirrors
  static Matrix4 Pose(Vector3 place, Quaternion rotation, Vector3 scale = One);
};

struct Rect {
  float x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
  float right() const { return x + width; }
  float top() const { return y + height; }
  Vector2 size() const { return {width, height}; }
  Vector2 center() const { return {x + width / 2, y + height / 2}; }
  // The right and top edges are outside, so a point on the border between two neighbours lies in
  // just one of them.
  bool Contains(Vector2 p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < top(); }
};

struct Bounds {
  // Inside out, so that the first point added becomes both corners.
  Vector3 min{std::numeric_limits<float>::max(), std::numeric_limits<float>::max(), std::numeric_limits<float>::max()};
  // Taken from `min`, so `min` must stay declared first.
  Vector3 max = -min;
  bool operator==(const Bounds&) const = default;
  // x is enough, since Add widens all three axes together.
  bool Empty() const { return min.x > max.x; }
  Vector3 center() const { return (min + max) * 0.5f; }
  Vector3 size() const { return Empty() ? Vector3{} : max - min; }
  void Add(Vector3 point) {
    min = Min(min, point);
    max = Max(max, point);
  }
  // Adding a default box changes nothing, as its corners lose each comparison.
  void Add(const Bounds& o) {
    min = Min(min, o.min);
    max = Max(max, o.max);
  }
  // All faces count as inside, unlike with Rect, so a box around a single point contains it.
  bool Contains(Vector3 p) const {
    return p.x >= min.x && p.y >= min.y && p.z >= min.z && p.x <= max.x && p.y <= max.y && p.z <= max.z;
  }
  bool Meets(const Bounds& o) const {
    return min.x <= o.max.x && max.x >= o.min.x && min.y <= o.max.y && max.y >= o.min.y && min.z <= o.max.z &&
           max.z >= o.min.z;
  }
  Bounds Transformed(const Matrix4& by) const;
};

struct Ray {
  Vector3 origin, direction{0, 0, 1};
  // `distance` counts in lengths of `direction`: metres only if that has length one.
  Vector3 At(float distance) const { return origin + direction * distance; }
};
