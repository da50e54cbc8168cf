#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Small answers of widgets to what happened. A long frame skips nothing of them. Who prefers less motion sees no
// widget move.

// A quick squash, a swell, and back to rest.
class QueltPop final : public Component {
 public:
  static constexpr float Seconds = 0.32f;
  static void On(Node& widget, float strength = 0.25f);  // begins anew if it is under way
  static float ScaleAt(float seconds, float strength);
  void OnFrame() override;
  void OnDisable() override;

 private:
  float time_ = -1, strength_ = 0;
};

// A coloured glow in the shape of the widget, which fades.
class QueltFlash final : public Component {
 public:
  static void On(Node& widget, const Color& colour, float seconds = 0.6f);
  void OnFrame() override;

 private:
  Ref<Image> glow_;
  float time_ = -1, length_ = 0, strength_ = 0;
};

// Words that rise from a place in their parent, and are gone.
class QueltFloatUp final : public Component {
 public:
  static constexpr float Seconds = 1.6f;
  static void Show(Node& parent, std::string_view text, const Color& colour, Vector2 position, float size);
  void OnFrame() override;

 private:
  Ref<Label> text_;
  Vector2 from_;
  float time_ = 0, rise_ = 0;
};

}  // namespace Quelt::UI
