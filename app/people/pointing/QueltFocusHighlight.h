#pragma once
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

class QueltOutlineShell;
class Renderer;

// Marks the thing that a prompt is about: solid things by a line around them, pictures and boards by a frame with a
// soft glow. Whoever wants it gone destroys its node.
class QueltFocusHighlight final : public Component {
 public:
  static constexpr int Order = 100;  // after the camera has moved
  static constexpr float FlatRatio = 0.03f, FramePerMetre = 0.0055f, GlowWidth = 3.2f, GlowAlpha = 0.3f,
                         FadeSeconds = 0.15f, OutlinePixels = 2;

  static QueltFocusHighlight& Show(Node& target);
  Node* Target() const { return target_.Get(); }
  static Color Colour();

  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  static bool Flat(const Renderer& renderer);
  void DrawFrame(const Renderer& around) const;
  Ref<Node> target_;
  Own<Material> frame_, glow_;
  Ref<QueltOutlineShell> shell_;
  double shownAt_ = 0;
};
