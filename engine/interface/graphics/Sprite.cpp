/*
 * Builds sprites from a texture, a drawn shape or an icon's letter, and turns areas in pixels into
 * shares of a texture. The first kind keeps its texture; the other two have none, and just carry a
 * size. Icon looks its letters up in a list that is read at the first call and then kept.
 */
#include "engine/interface/graphics/Sprite.h"

#include <map>
#include <sstream>

#include "base/Text.h"
#include "base/data/Assets.h"
#include "engine/device/Texture.h"

Sprite::Sprite(const Own<Texture>& texture, const Borders& borders, float pixelsPerUnit)
    : Sprite(texture,
             texture ? Rect{0, 0, static_cast<float>(texture->width()), static_cast<float>(texture->height())}
                     : Rect{0, 0, 1, 1},
             borders, pixelsPerUnit) {}

// The floor keeps SpriteRenderer from dividing a size by 0.
Sprite::Sprite(const Own<Texture>& texture, Rect area, const Borders& borders, float pixelsPerUnit)
    : borders(borders), pixelsPerUnit(std::max(pixelsPerUnit, 0.001f)), texture_(texture), area_(area) {
  if (texture) name = texture->name;
}

Sprite::Sprite(const ShapeOf& shape, Vector2 size, const Borders& borders, float pixelsPerUnit)
    : borders(borders), pixelsPerUnit(std::max(pixelsPerUnit, 0.001f)), shape(shape), area_{0, 0, size.x, size.y} {}

Sprite::~Sprite() = default;

Texture* Sprite::texture() const { return texture_ && !texture_->Ended() ? texture_.Get() : nullptr; }

Rect Sprite::Part(Rect pixels) const {
  if (!texture_) return {0, 0, 1, 1};
  auto width = static_cast<float>(texture_->width()), height = static_cast<float>(texture_->height());
  // In a texture 256 pixels wide, with the area from x 64, pixels from 32 on begin at 96 / 256 =
  // 0.375.
  return {(area_.x + pixels.x) / width, (area_.y + pixels.y) / height, pixels.width / width, pixels.height / height};
}

Own<Sprite> Sprite::Icon(std::string_view name) {
  static const auto letters = [] {
    std::map<std::string, std::string, std::less<>> all;
    std::istringstream list(Assets::Read("fonts/icons.txt").value_or(""));
    for (std::string line; std::getline(list, line);) {
      std::istringstream words(line);
      std::string name;
      uint32_t code = 0;
      if (words >> name >> std::hex >> code) Text::Add(all[name], code);  // further codes draw the same
    }
    return all;
  }();
  auto found = letters.find(name);
  bool filled = false;
  // The whole name was tried first, so a listed name with such an ending is taken as it is.
  for (std::string_view ending : {"_fill", "_lg"}) {
    if (found != letters.end() || !name.ends_with(ending)) continue;
    found = letters.find(name.substr(0, name.size() - ending.size()));
    filled = ending == "_fill";
  }
  if (found == letters.end()) return nullptr;
  auto sprite = Make<Sprite>(ShapeOf{}, Vector2{24, 24});
  // The empty shape only chose the constructor; left in, the sprite would count as a drawn shape.
  sprite->shape.reset();
  sprite->name = name;
  sprite->icon = found->second;
  sprite->filled = filled;
  return sprite;
}
