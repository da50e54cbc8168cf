#pragma once
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

class DrawList;

// Draws a line of even width around a thing, following all its movements. Whoever wants it gone destroys its node.
class QueltOutlineShell final : public Component {
 public:
  static constexpr float ThicknessPixels = 3.5f;
  static constexpr int BelowPrompts = 2998;  // in the order of drawing: no line runs through words in the room
  float pixels = ThicknessPixels;            // of the next painting

  static QueltOutlineShell& Build(Node& root, int queue = 3099);
  static void Boot();
  void Paint(const Color& colour);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Draw(DrawList& list);
  Ref<Node> root_;
  Own<Material> mask_, line_;  // first all its pixels are marked, then the line is drawn where no marks are
};
