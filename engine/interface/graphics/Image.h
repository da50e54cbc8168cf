#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/graphics/Graphic.h"
#include "engine/interface/graphics/Sprite.h"

// Shows a sprite in its colour; without one, its whole box.
class Image : public Graphic, public Sizer {
 public:
  enum class Mode : uint8_t {
    Whole,   // stretched over the box
    Sliced,  // the borders keep their size, the rest is stretched
    Tiled,   // repeated at its own size
    Radial,  // a sector of the whole
  };
  Event<> pictured;  // it has another sprite, or none
  const Own<Sprite>& sprite() const { return sprite_; }
  Mode mode() const { return mode_; }
  bool keepsAspect() const { return keepsAspect_; }
  float multiplier() const { return multiplier_; }
  float share() const { return share_; }

  Image& SetSprite(const Own<Sprite>& sprite);
  Image& SetMode(Mode mode) { return Set(mode_, mode, true); }
  Image& SetFillsCenter(bool fills) { return Set(fillsCenter_, fills); }  // of a sliced one
  Image& SetKeepsAspect(bool keeps) { return Set(keepsAspect_, keeps); }
  Image& SetMultiplier(float multiplier) {
    return Set(multiplier_, multiplier, true);
  }  // of the sprite's pixels per unit
  // For a radial fill: from a direction in degrees, 0 upwards.
  Image& SetShare(float share) { return Set(share_, share); }
  Image& SetStart(float degrees, bool clockwise = true) { return Set(start_, degrees).Set(clockwise_, clockwise); }

  // The sprite's own size, or what its borders take.
  Sizes Wants(int axis) override;
  void OnEnable() override;
  void OnDisable() override;

 protected:
  void Paint(Brush& brush) override;
  const Texture* Picture() const override { return sprite_ ? sprite_->texture() : nullptr; }
  Silhouette Outline() const override;

 private:
  template <class T>
  Image& Set(T& field, const T& value, bool size = false) {
    if (field == value) return *this;
    field = value;
    Repaint();
    if (size && ActiveAndEnabled()) Layout::Mark(node());
    return *this;
  }
  float UnitsPerPixel(Vector2 size) const;
  Rect Area() const;
  ShapeOf Shape(Rect area) const;
  void PaintIcon(Brush& brush, Rect area);
  void PaintSliced(Brush& brush, Rect area);
  void PaintTiled(Brush& brush, Rect area);

  Own<Sprite> sprite_;
  Mode mode_ = Mode::Whole;
  bool fillsCenter_ = true, keepsAspect_ = false, clockwise_ = true;
  float multiplier_ = 1, share_ = 1, start_ = 0;
};

// Shows any texture over its whole box: a film, what a camera sees, a picture that was loaded.
class TextureImage final : public Graphic {
 public:
  TextureImage();
  TextureImage(const TextureImage& other);
  ~TextureImage() override;
  const Own<Texture>& texture() const { return texture_; }
  const Rect& part() const { return part_; }
  void SetTexture(const Own<Texture>& texture);
  void SetPart(Rect part);  // as shares of the texture

 protected:
  void Paint(Brush& brush) override { brush.Picture(box().rect(), part_, color()); }
  const Texture* Picture() const override;
  Silhouette Outline() const override { return {0, Picture(), part_}; }

 private:
  Own<Texture> texture_;
  Rect part_{0, 0, 1, 1};
};

// Runs from one colour at its lower or left edge to its own at the opposite one: covers for pictures, and lists
// that fade out.
class Gradient final : public Graphic {
 public:
  const Color& from() const { return from_; }
  void SetFrom(const Color& color, bool upwards = true);

 protected:
  void Paint(Brush& brush) override { brush.Blend(box().rect(), from_, color(), upwards_); }

 private:
  Color from_{1, 1, 1, 0};
  bool upwards_ = true;
};
