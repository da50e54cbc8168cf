#include "engine/interface/graphics/Sprite.h"

Sprite::Sprite(const Own<Texture>& texture, const Borders& borders, float pixelsPerUnit)
    : Sprite(texture, texture ? Rect{0, 0, static_cast<float>(texture->width()), static_cast<float>(texture->height())} : Rect{0, 0, 1, 1}, borders,
             pixelsPerUnit) {}

Sprite::Sprite(const Own<Texture>& texture, Rect area, const Borders& borders, float pixelsPerUnit)
    : borders(borders), pixelsPerUnit(std::max(pixelsPerUnit, 0.001f)), texture_(texture), area_(area) {
  if (texture) name = texture->name;
}

Sprite::Sprite(const ShapeOf& shape, Vector2 size, const Borders& borders, float pixelsPerUnit)
    : borders(borders), pixelsPerUnit(std::max(pixelsPerUnit, 0.001f)), shape(shape), area_{0, 0, size.x, size.y} {}

Rect Sprite::Part(Rect pixels) const {
  if (!texture_) return {0, 0, 1, 1};
  auto width = static_cast<float>(texture_->width()), height = static_cast<float>(texture_->height());
  return {(area_.x + pixels.x) / width, (area_.y + pixels.y) / height, pixels.width / width, pixels.height / height};
}
