#pragma once
#include "app/people/moving/CameraOrbit.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Quiet.h"

// Lets whoever stands near something look at it closely: the camera goes there, and everything else steps back until
// they have seen enough. People in a headset just lean forward.
class CameraCloseView final : public Component {
 public:
  static inline PerRun<std::vector<Ref<CameraCloseView>>> Instances;
  static constexpr float Before = 0.4f;  // metres that the watched point lies before what there is to see
  Ref<Node> pointToWatch;                // what the camera turns around: a child, which is put where it has to be
  Vector2 size{0.8f, 0.8f};              // metres, of what there is to see
  float DetectionRadius = 2.5f;          // metres
  Event<> startedViewing, stoppedViewing;

  bool viewing() const { return static_cast<bool>(*back_); }
  void onClickBtn();
  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override { Stop(); }

 private:
  void Start();
  void Stop();
  void Area(Bounds& area);
  struct Usual {
    bool fps = false;
    float yaw = 0, pitch = 0, distance = 0, overHead = 0;
    std::optional<Vector3> feet = {};
  };
  Live<Ref<Node>> back_;
  Live<std::optional<Quiet>> quiet_;
  Usual before_;
};
