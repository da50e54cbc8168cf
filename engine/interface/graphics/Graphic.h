#pragma once
#include "engine/interface/canvas/Visual.h"
#include "engine/interface/graphics/Brush.h"

class CanvasPicture;
class Material;
class Texture;

// A visual that draws itself. What it has drawn is kept until it, its box or its place changes.
class Graphic : public Visual, public SizeHandler {
 public:
  Graphic();
  Graphic(const Graphic& other);
  ~Graphic() override;

  const Color& color() const { return color_; }
  void SetColor(const Color& color);
  const Color& tint() const { return tint_; }
  void SetTint(const Color& tint);  // what controls make of the colour; it is multiplied
  // Shared by all until another one is set; none sets the common one again. In the world it says whether things
  // in front hide the graphic. One with a shader of its own draws the whole box with it.
  const Own<Material>& material() const { return material_ ? material_ : CommonMaterial(); }
  void SetMaterial(const Own<Material>& material);
  virtual const Own<Material>& CommonMaterial() const;

  void Repaint();  // its looks have changed

  void OnEnable() override;
  void OnMoved() override;
  void OnResized() override { Repaint(); }

 protected:
  virtual void Paint(Brush& brush) = 0;
  // The texture of which its pictures are parts, and whether their colours are multiplied by their alpha, as drawn
  // targets are.
  virtual const Texture* Picture() const { return nullptr; }
  // How it cuts others as a mask: by its corners, or by the alpha of a picture that fills it.
  struct Silhouette {
    float radius = 0;
    const Texture* picture = nullptr;
    Rect part;
  };
  virtual Silhouette Outline() const { return {}; }

 private:
  friend class CanvasPicture;
  void MarkForPaint();

  Color color_{1, 1, 1, 1}, tint_{1, 1, 1, 1};
  Own<Material> material_;

  // Data that its canvas keeps here.
  struct Painted {
    std::vector<Corner> corners;
    Matrix4 toPixels;  // from its box, when it was painted
    Rect seen;         // the pixels it takes, whatever the clip left of them
    Rect clip;
    float alpha = 0;          // of the groups
    float letterDensity = 0;  // pixels in a unit of its letters
    uint32_t entry = 0;       // its place in the canvas
    int64_t shapedAt = -1;    // the frame in which it was last scaled or turned
    bool stale = true, listed = false, once = false, cut = false, upright = true, snaps = false;
  };
  Live<Painted> painted_;
};
