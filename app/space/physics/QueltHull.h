#pragma once
#include <optional>
#include <span>
#include <string>

#include "app/space/elements/QueltElementProps.h"
#include "base/Task.h"
#include "engine/physics/Collider.h"

// The shape that an element's makers have chosen for what people bump into. While it is worn, what was made from the
// parts of the element stands aside.
class QueltHull final : public Component {
 public:
  static constexpr int HollowLimit = 2'500'000;  // triangles; above, each part gets a hull
  static constexpr float ChangesAfter = 0.75f;   // seconds in which a thing has moved, or rested
  static constexpr float RebuildsAfter = 0.5f;   // seconds; when somebody has taken a collider away

  static void Apply(Node& element, const QueltElementProps& props);
  static bool IsSized(std::string_view shape);  // "box", "sphere", "capsule", "ramp": a middle and a size say it all
  // The box around a thing in its own measure: at rest, or as it is drawn now. None for what is flat or not there yet.
  static std::optional<Bounds> Measure(const Node& element);
  static std::optional<Bounds> MeasureNow(const Node& element);
  static int DetectRamp(const Node& element);  // the side at which it is high, as `RampDir` counts them
  static float Rise(std::span<const Vector3> points, float Vector3::* axis);  // of its top, from end to end

  void Wear(const QueltElementProps& props);
  const std::string& Wearing() const { return wearing_; }  // empty: as built
  int RampDir() const { return ((props_.hullRampDir % 4) + 4) % 4; }

  // Another size for as long as somebody pulls at it.
  void Preview(Vector3 centre, Vector3 size);
  void EndPreview();
  bool TryShape(Vector3& centre, Vector3& size) const;  // the last that it was given

  bool Owns(const Collider& collider) const;
  void Reassert();                        // what was made from the parts is new
  static void BeforeFree(Node& element);  // right before its body may move by itself

  void OnLateFrame() override;

 private:
  void Build();
  void Fit();
  void Drop();
  void Aside();
  void SetThrough();
  void EnableHollow(bool enabled);
  Task<> Precise();
  bool Moves() const;  // or may
  bool IsExact() const { return wearing_ == "exact"; }

  QueltElementProps props_;
  std::string wearing_;
  std::vector<Ref<Collider>> made_, stood_;
  struct Shape {
    Vector3 centre, size;
    int rises = -1;
    bool operator==(const Shape&) const = default;
  };
  std::optional<Shape> shaped_, preview_;
  bool measured_ = false;    // it is as large as what is seen
  bool madeToMove_ = false;  // an exact one was
  bool moved_ = false;       // when that was last looked at
  bool freed_ = false;       // its hollow parts stand aside
  double movedSince_ = 0, nextRebuild_ = 0;
  Live<int> building_{0}, generation_{0};
};
