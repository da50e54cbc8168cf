/*
 * Turns sprites, textures and runs of colour into calls of the brush. An image first finds the
 * area it fills, then takes one branch: a plain fill without a sprite, or an icon, a shape, nine
 * pieces, tiles or one whole picture. Setters compare before they write and repaint on a change;
 * those that can alter the wanted size mark the layout too.
 */
#include "engine/interface/graphics/Image.h"

#include "engine/device/Texture.h"
#include "engine/interface/graphics/IconSize.h"
#include "engine/interface/text/TextLayout.h"

// Setting the same sprite again stays silent. `pictured` comes last, so whoever listens already
// finds the new sprite.
Image& Image::SetSprite(const Own<Sprite>& sprite) {
  if (sprite == sprite_) return *this;
  Set(sprite_, sprite, true);
  pictured();
  return *this;
}

void Image::OnEnable() {
  Graphic::OnEnable();
  // Without a sprite it wants no size, so the layout needn't hear of it.
  if (sprite_) Layout::Mark(node());
}

void Image::OnDisable() {
  Graphic::OnDisable();
  if (sprite_) Layout::Mark(node());
}

Sizes Image::Wants(int axis) {
  if (!sprite_) return {};
  const Sprite::Borders& borders = sprite_->borders;
  bool bordered = mode_ == Mode::Sliced || mode_ == Mode::Tiled;
  // Sliced and tiled images ask only for their borders, as the rest can stretch or repeat.
  // Otherwise 64 pixels at 200 per unit and a multiplier of 1 want 64 * 100 / 200 = 32 units. The
  // floor of 0.001 keeps a multiplier of 0 from dividing by zero.
  float pixels = !bordered ? sprite_->size()[axis] : axis ? borders.bottom + borders.top : borders.left + borders.right;
  return {0, pixels * 100 / (sprite_->pixelsPerUnit * std::max(multiplier_, 0.001f)), -1};
}

Rect Image::Area() const {
  Rect area = box().rect();
  if (!keepsAspect_ || !sprite_ || sprite_->size().x <= 0 || sprite_->size().y <= 0) return area;
  // The smaller ratio makes the sprite fit on both axes, and the pivot shares out the rest. A
  // sprite of 100 by 50 in a box of 200 by 200 gets min(2, 4) = 2, so 200 by 100, and a pivot of
  // 0.5 puts it 50 units above the lower edge.
  Vector2 size = sprite_->size() * std::min(area.width / sprite_->size().x, area.height / sprite_->size().y);
  return {area.x + (area.width - size.x) * box().pivot().x, area.y + (area.height - size.y) * box().pivot().y, size.x,
          size.y};
}

// The scale of the borders: a hundred pixels per unit give their own size. Borders that don't fit shrink.
float Image::UnitsPerPixel(Vector2 size) const {
  const Sprite::Borders& borders = sprite_->borders;
  float unit = 100 / (sprite_->pixelsPerUnit * std::max(multiplier_, 0.001f));
  float across = borders.left + borders.right, up = borders.bottom + borders.top;
  // Borders of 20 + 20 pixels in a width of 30 lower a unit of 1 to 0.75, so they meet instead of
  // overlapping. One unit serves both axes, which keeps corners in proportion.
  if (across > 0) unit = std::min(unit, size.x / across);
  if (up > 0) unit = std::min(unit, size.y / up);
  return unit;
}

ShapeOf Image::Shape(Rect area) const {
  const Sprite& sprite = *sprite_;
  // A copy, because the lengths are scaled for this area while the sprite keeps its own. The
  // caller makes sure that there is a sprite with a shape.
  ShapeOf shape = *sprite.shape;
  bool sliced = mode_ == Mode::Sliced && sprite.borders != Sprite::Borders{};
  float unit =
      sliced ? UnitsPerPixel(area.size()) : std::min(area.width / sprite.size().x, area.height / sprite.size().y);
  for (float* length : {&shape.radius, &shape.thickness, &shape.side, &shape.above, &shape.below}) *length *= unit;
  if (sliced && !fillsCenter_ && shape.kind == ShapeOf::Filled) {
    shape.kind = ShapeOf::Outline;
    shape.thickness = sprite.borders.left * unit;
  }
  return shape;
}

Graphic::Silhouette Image::Outline() const {
  if (!sprite_) return {};
  if (sprite_->shape) return {Shape(Area()).radius};
  const Texture* texture = sprite_->texture();
  // Only a whole picture covers the area with a single part of its texture. Sliced, tiled and
  // radial ones cut by plain corners.
  return texture && mode_ == Mode::Whole
             ? Silhouette{0, texture, sprite_->Part({0, 0, sprite_->size().x, sprite_->size().y})}
             : Silhouette{};
}

void Image::Paint(Brush& brush) {
  Rect area = Area();
  if (area.width <= 0 || area.height <= 0 || brush.Hides(area)) return;
  if (!sprite_) {
    brush.Fill(area, color());
  } else if (!sprite_->icon.empty()) {
    return PaintIcon(brush, area);
  } else if (sprite_->shape && mode_ != Mode::Tiled) {
    brush.Shape(area, Shape(area), color());
  } else if (mode_ == Mode::Sliced && sprite_->borders != Sprite::Borders{}) {
    return PaintSliced(brush, area);
  } else if (mode_ == Mode::Tiled) {
    return PaintTiled(brush, area);
  } else {
    brush.Picture(area, sprite_->Part({0, 0, sprite_->size().x, sprite_->size().y}), color());
  }
  // Icons have returned by now, so they ignore the share. A share of 0.25 keeps 90 degrees;
  // counter-clockwise from 0 the sector is given as starting at -90, so that it ends at the start.
  if (mode_ == Mode::Radial) {
    float degrees = Clamp01(share_) * 360;
    brush.KeepSector(clockwise_ ? start_ : start_ - degrees, degrees);
  }
}

void Image::PaintIcon(Brush& brush, Rect area) {
  float size = std::min(area.width, area.height);
  TextLayout letter;
  letter.Set(sprite_->icon, {.font = &Font::Icons(sprite_->filled),
                             .size = size,
                             .wrap = false,
                             .alignX = AlignX::Center,
                             .alignY = AlignY::Middle});
  // The glyphs are placed from the corner of the area, which is therefore added to each below.
  letter.Arrange(area.size());
  for (const TextLayout::Glyph& glyph : letter.glyphs()) {
    IconSize::Draw(brush, canvas(), glyph.face, glyph.glyph, size, {area.x + glyph.x, area.y + glyph.y}, color());
  }
}

void Image::PaintSliced(Brush& brush, Rect area) {
  const Sprite::Borders& borders = sprite_->borders;
  float unit = UnitsPerPixel(area.size());
  Vector2 size = sprite_->size();
  // The same four edges twice: here in units of the box, below in pixels of the sprite. An area
  // 100 wide from 0, with borders of 10 pixels at a unit of 1, is cut at 0, 10, 90 and 100.
  const float x[] = {area.x, area.x + borders.left * unit, area.right() - borders.right * unit, area.right()};
  const float y[] = {area.y, area.y + borders.bottom * unit, area.top() - borders.top * unit, area.top()};
  const float u[] = {0, borders.left, size.x - borders.right, size.x},
              v[] = {0, borders.bottom, size.y - borders.top, size.y};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      if (row == 1 && column == 1 && !fillsCenter_) continue;
      Rect piece{x[column], y[row], x[column + 1] - x[column], y[row + 1] - y[row]};
      // Borders of 0, or borders that meet, leave pieces with nothing to draw.
      if (piece.width <= 1e-4f || piece.height <= 1e-4f) continue;
      brush.Picture(piece, sprite_->Part({u[column], v[row], u[column + 1] - u[column], v[row + 1] - v[row]}), color());
    }
  }
}

void Image::PaintTiled(Brush& brush, Rect area) {
  Vector2 tile = sprite_->size() * (100 / (sprite_->pixelsPerUnit * std::max(multiplier_, 0.001f)));
  // Tiles too small to be told apart would only cost time.
  constexpr float Most = 64;
  // At most about 64 tiles along each axis: a width of 6400 raises a tile of 10 units to 100.
  tile = {std::max(tile.x, area.width / Most), std::max(tile.y, area.height / Most)};
  // The small tolerance keeps rounding from adding a sliver of a tile at the far edge.
  for (float y = area.y; y < area.top() - 1e-3f; y += tile.y) {
    for (float x = area.x; x < area.right() - 1e-3f; x += tile.x) {
      Rect piece{x, y, std::min(tile.x, area.right() - x), std::min(tile.y, area.top() - y)};
      // The piece as a share of the tile on each axis: where 5 units are left for a tile of 20, a
      // picture shows a quarter of its width instead of being squeezed.
      Vector2 size = sprite_->size() * (piece.size() / tile.x * Vector2{1, tile.x / tile.y});
      if (sprite_->shape)
        brush.Shape(piece, *sprite_->shape, color());
      else
        brush.Picture(piece, sprite_->Part({0, 0, size.x, size.y}), color());
    }
  }
}

TextureImage::TextureImage() = default;
TextureImage::TextureImage(const TextureImage& other) = default;
TextureImage::~TextureImage() = default;

const Texture* TextureImage::Picture() const { return texture_ && !texture_->Ended() ? texture_.Get() : nullptr; }

void TextureImage::SetTexture(const Own<Texture>& texture) {
  if (texture == texture_) return;
  texture_ = texture;
  Repaint();
}

void TextureImage::SetPart(Rect part) {
  if (part == part_) return;
  part_ = part;
  Repaint();
}

void Gradient::SetFrom(const Color& color, bool upwards) {
  // Both values are compared before either is written, so one call repaints once at most.
  if (color == from_ && upwards == upwards_) return;
  from_ = color;
  upwards_ = upwards;
  Repaint();
}
