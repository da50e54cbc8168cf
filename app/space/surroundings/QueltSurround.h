#pragma once
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/physics/Collider.h"
#include "engine/render/Environment.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Off.h"

// Shows an element's picture or film around people instead of in the space: on a ball in which they stand, as wide as
// the element is scaled, or as the sky. A scene shows one sky. Where there are several, the same counts for everybody,
// and the others wait behind it.
class QueltSurround final : public Component {
 public:
  static constexpr double CheckSeconds = 0.25;
  static void HookUp();         // elements get and lose it as their properties say
  static QueltSurround* Sky();  // that is seen; none: the scene's own
  static std::vector<QueltSurround*> Skies();

  RuntimeMadeObject* element() const;
  const QueltElementProps& Props() const { return node().Get<QueltElementTraits>()->Props; }
  const Material* Paint() const { return paint_.Get(); }

  void OnCreate() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  static void Take(QueltElementTraits& element);
  static void Choose();
  bool Wants() const;  // to be the sky, and may
  bool Before(const QueltSurround& other) const;

  void Adopt();
  void HideOwn();
  void ShowOwn();
  void Shape();
  void Find();
  void PaintBall();
  void PaintSky();
  void CopySource();
  float Turned() const;  // degrees, from 0 to 360
  std::optional<Harmonics> Light() const;
  void OnRead(Pixels& pixels, bool whole);

  Live<std::vector<Off>> off_;                     // its own flat parts
  std::vector<Ref<EditExcludeFromBounds>> marks_;  // of those
  Live<int> treeSize_;
  Live<bool> editing_;
  Ref<Node> ball_;
  Own<Material> paint_;            // of the ball, or of the sky
  Ref<Texture> source_;            // its picture, or what its film shows
  bool fresh_ = false;             // the sky doesn't show that yet
  Own<RenderTarget> chain_, few_;  // the same with all smaller copies; a few pixels of it
  Pixels pixels_;
  double nextCheck_ = 0;
};
