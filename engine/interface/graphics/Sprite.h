#pragma once
#include <optional>
#include <string>

#include "base/Object.h"
#include "engine/interface/graphics/Brush.h"

class Texture;

struct SpriteBorders {
  float left = 0, bottom = 0, right = 0, top = 0;  // in pixels of the texture
  bool operator==(const SpriteBorders&) const = default;
};

// A part of a texture that images show, with the borders that keep their size when it is stretched. One that is
// a plain shape says so: it is then drawn sharply at every size instead of from its texture.
class Sprite final : public Object {
 public:
  using Borders = SpriteBorders;
  explicit Sprite(const Own<Texture>& texture, const Borders& borders = {}, float pixelsPerUnit = 100);
  Sprite(const Own<Texture>& texture, Rect area, const Borders& borders = {}, float pixelsPerUnit = 100);
  // A drawn shape, with a size in pixels like that of a texture; its lengths are in such pixels too.
  Sprite(const ShapeOf& shape, Vector2 size, const Borders& borders = {}, float pixelsPerUnit = 100);

  ~Sprite() override;

  // An icon of the program by its name, drawn like a letter at whatever size it shows; none if there is none. With
  // "_fill" behind the name it is filled; "_lg" asks for what every icon does: finer lines where it is large.
  static Own<Sprite> Icon(std::string_view name);

  std::string name;
  const Borders borders;
  const float pixelsPerUnit;
  Vector2 pivot{0.5f, 0.5f};
  std::optional<ShapeOf> shape;
  std::string icon;  // its letter in the face of the icons
  bool filled = false;

  Texture* texture() const;  // none once it has ended
  const Own<Texture>& sharedTexture() const { return texture_; }
  const Rect& area() const { return area_; }  // in pixels of the texture
  Vector2 size() const { return area_.size(); }
  Rect Part(Rect pixels) const;  // of its area, as shares of the texture

 private:
  Own<Texture> texture_;
  Rect area_;
};
