#pragma once
#include "engine/device/RenderTarget.h"
#include "engine/scene/Component.h"

class Camera;
class HubOverlay;
class Material;

// Shows a trainer what the wearer sees: draws it flat, from their head, and hands the pictures to the hub service. The
// frame never waits for them.
class HubCastSource final : public Component {
 public:
  static constexpr int Width = 960, Height = 592, Rate = 24;
  static constexpr float FieldOfView = 80;
  static constexpr int Order = 600;  // once arms and all else are where this frame shows them

  void Begin(int width, int height, int picturesPerSecond);  // ends the one before
  void End();
  bool Running() const { return bool(camera_); }  // a new scene takes the camera away
  const Camera* Eye() const { return camera_.Get(); }

  Ref<HubOverlay> overlay;  // the wearer's own part of it isn't shown

  void OnLateFrame() override;
  void OnDestroy() override { End(); }

 private:
  void OnRead(Pixels& nv12, bool good);
  Ref<Camera> camera_;
  Own<RenderTarget> rgb_, nv12_;
  double every_ = 0, next_ = 0, begun_ = 0;
  bool reading_ = false;
  int cast_ = 0, readingOf_ = 0;  // which one the picture under way belongs to
};
