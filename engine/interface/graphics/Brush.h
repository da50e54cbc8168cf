#pragma once
#include <vector>

#include "base/Math.h"

// A corner of the quads that canvases consist of. Places are in pixels of the canvas.
struct Corner {
  enum Kind : uint8_t { Letter, Picture, Solid, Shape, Shadow, Glow, ColoredLetter, Blend };
  float x = 0, y = 0, z = 0;
  float u = 0, v = 0;  // texels of the letters, shares of the picture, or pixels from the middle of a shape
  uint8_t color[4] = {};
  uint8_t kind = Letter, above = 0, below = 0, unused = 0;  // how far a shadow spreads
  float shape[4] = {};  // half its width and height, its radius, and its thickness or how far it spreads sideways
};

// A shape worked out for each pixel at the size at which it shows. Lengths are in units of the box.
struct ShapeOf {
  enum Kind : uint8_t { Filled, Outline, Shadow, Glow } kind = Filled;
  float radius = 0;
  float thickness = 1;                   // of an outline: at least a pixel, inside the edge
  float side = 0, above = 0, below = 0;  // how far a shadow spreads; the box holds it whole
  bool operator==(const ShapeOf&) const = default;
};

// With it a graphic draws itself, in units of its box. At rest, edges and baselines lie on whole pixels; a graphic
// that is being scaled or turned, or stands in the world, is drawn as it lies.
class Brush {
 public:
  Brush(std::vector<Corner>& into, const Matrix4& toPixels, Rect clip, bool resting, float letterDensity,
        const Color& tint);

  // For a shader of one's own: whatever is painted becomes a picture of its whole area.
  void PaintPictures() { onlyPictures_ = true; }

  void Fill(Rect area, const Color& color);
  void Blend(Rect area, const Color& from, const Color& to, bool upwards);  // without steps
  void Shape(Rect area, const ShapeOf& shape, const Color& color);
  void Picture(Rect area, Rect part, const Color& color);  // the part of the graphic's texture as shares of it
  // Leaves of the last quad a sector around its middle: from a direction in degrees, 0 upwards, clockwise, so far.
  void KeepSector(float from, float degrees);
  struct Point {
    Vector2 place, part;
    Color color;
  };
  void Triangle(const Point& a, const Point& b, const Point& c);
  // From the baseline, moved by whole pixels of the baseline so that a line stays even.
  void Letter(uint16_t face, uint16_t glyph, float size, Vector2 place, const Color& color);

  float density() const { return density_; }  // pixels in a unit
  bool snaps() const { return snaps_; }
  // Whether nothing of the area can be seen: it needs no painting then, until that changes.
  bool Hides(Rect area);

  // The whole painted area, as if nothing had been cut off.
  Rect seen() const { return {low_.x, low_.y, std::max(high_.x - low_.x, 0.0f), std::max(high_.y - low_.y, 0.0f)}; }
  bool cut() const { return cut_; }          // some of it is missing
  bool upright() const { return upright_; }  // otherwise the clip has to be a mask

 private:
  Vector3 At(float x, float y) const { return origin_ + right_ * x + up_ * y; }
  Rect InPixels(Rect area) const;  // around it, as it lies
  Rect Snap(Rect area) const;
  void See(Rect pixels);
  void Add(Rect pixels, Rect part, const Corner& like);
  void Add(const Vector3 (&places)[4], const Vector2 (&parts)[4], const Corner& like);
  void Paint(Corner& corner, const Color& color) const;

  std::vector<Corner>& into_;
  Vector3 origin_, right_, up_;
  Rect clip_;
  float density_, letterDensity_;
  Color tint_;
  bool upright_, snaps_, cut_ = false, onlyPictures_ = false;
  Vector2 low_{1e9f, 1e9f}, high_{-1e9f, -1e9f};
};
