#pragma once
#include "engine/interface/graphics/Sprite.h"
#include "engine/render/Renderer.h"

// Shows a sprite in the world, as large as its pixels per unit make it, to both sides.
class SpriteRenderer final : public Renderer {
 public:
  const Own<Sprite>& sprite() const { return sprite_; }
  void SetSprite(const Own<Sprite>& sprite);
  const Color& color() const { return color_; }
  void SetColor(const Color& color);
  void List(DrawList& list) override;

 private:
  void Dress();
  Own<Sprite> sprite_;
  Color color_{1, 1, 1, 1};
};
