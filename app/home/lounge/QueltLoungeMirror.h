#pragma once
#include <optional>

#include "engine/render/Camera.h"
#include "engine/render/EyePictures.h"
#include "engine/render/Renderer.h"

// A flat mirror. For each eye it draws the hall once more, as seen from behind the glass, but only while somebody can
// see it; where the device is weak, for one eye after the other. Its plane goes through its node, and it reflects on
// the side that the node looks away from.
class QueltLoungeMirror final : public Component {
 public:
  static constexpr float CropMargin = 0.02f;  // of a view that reaches from -1 to 1
  float resolutionScale = 0.55f, maxDistance = 8;
  uint32_t reflect = ~0u;  // layers; what belongs to the interface never shows

  int drawn = 0;  // pictures so far

  struct Area {
    float left, below, right, above;
  };
  static Matrix4 Reflection(Vector4 plane);
  static Vector4 CameraSpacePlane(const Matrix4& toView, Vector3 point, Vector3 normal);
  static Matrix4 Crop(const Area& area);
  // The glass's area in a view; none if it fills the view, or reaches behind the eye.
  static std::optional<Area> GlassRect(const Matrix4& toClip, const Bounds& glass, const Matrix4& world);

  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Eye {
    Matrix4 toView, projection;
  };
  void BeforeFrame();                                               // one picture, in a window
  void BeforeEyes(Camera& head, std::span<const EyePicture> eyes);  // one for each
  bool MayBeSeen(std::span<const Eye> eyes) const;
  bool MayWait(const Eye& eye, int which) const;
  void Draw(const Eye& eye, int which, Vector2 size);
  Ref<MeshRenderer> glass_;
  Ref<Camera> camera_;
  Own<Material> material_;
  Own<RenderTarget> pictures_[2];
  int64_t drawnAt_[2] = {-1, -1};  // frames
};
