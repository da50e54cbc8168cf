#pragma once
#include <memory>

#include "app/making/library/preview/LegFinder.h"
#include "engine/scene/Node.h"

// Where the camera is in the preview of a large place: at one of its views, or on the way from one to the next.
class QueltEnvironmentTour {
 public:
  static constexpr float WalkSpeed = 2.1f, FlySpeed = 8, RestSeconds = 2.4f, FadeSeconds = 0.35f, UsualField = 62;

  QueltEnvironmentTour(const std::vector<Ref<Node>>& views, int layer);

  void Jump(int view);  // wraps around at both ends
  void Run(bool on);    // goes on by itself
  void Look(Vector2 by);
  void Zoom(float step);
  void Recentre();
  void Tick(float delta);

  int At() const { return at_; }
  bool Smooth() const { return smooth_; }
  bool Moving() const { return smooth_ || fading_ >= 0 || settling_ > 0; }
  Vector3 Position() const { return position_; }
  Quaternion Rotation() const { return turn_ * Quaternion::Around(Right, pitch_); }
  float Fov() const { return field_; }
  float Dark() const { return dark_; }  // of the veil over the picture, while it changes places

 private:
  struct View {
    Vector3 position;
    Quaternion rotation;
  };
  int Wrapped(int view) const;
  void Stand(int view);
  void FadeTo(int view);
  void Fade(float delta);
  void Depart();
  void Travel(float delta);
  Vector3 Along(float distance) const;

  std::vector<View> views_;
  Vector3 centre_, position_;
  Quaternion turn_, leaving_, settle_;
  uint32_t layers_;
  float pitch_ = 0, field_ = UsualField, dark_ = 0, rest_ = 0, settling_ = 0;
  float fading_ = -1;  // seconds; below 0: it doesn't
  int at_ = 0, fadeTo_ = -1;
  bool smooth_ = false, walking_ = false;

  std::vector<Vector3> path_;
  std::vector<float> distances_;  // along the path, to each of its points
  float travelled_ = 0, duration_ = 0;
  std::unique_ptr<LegFinder> finder_;
  int finderFrom_ = -1;
};
