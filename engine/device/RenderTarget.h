#pragma once
#include "engine/device/Texture.h"

struct TargetOptions : TextureOptions {
  bool depth = true;  // 24 bits, with 8 for stencils
  int samples = 1;    // 4 for smooth edges
  bool operator==(const TargetOptions&) const = default;
};

// A texture that can be drawn into. With several samples, or with mips, it shows what was drawn once it is
// resolved: the device does that when it turns to another target.
class RenderTarget final : public Texture {
 public:
  RenderTarget(int width, int height, const TargetOptions& options = {});
  ~RenderTarget() override;

  int samples() const { return samples_; }
  bool hasDepth() const { return depth_ != 0 || format() == TextureFormat::Depth; }
  void Resolve();           // what was drawn since the last time
  bool drawn = false;       // set by the device
  void SetFace(int face);   // of a cube: the one that is drawn into from now on
  bool unfinished = false;  // more is drawn before anybody looks: its mips wait
  bool drawLater = false;   // a camera would have drawn here, but nobody has looked yet

  uint32_t frame() const { return frame_; }                              // to draw into
  uint32_t readable() const { return samples_ > 1 ? single_ : frame_; }  // to read from, resolved

 private:
  uint32_t frame_ = 0, single_ = 0, color_ = 0, depth_ = 0;
  int samples_;
};
