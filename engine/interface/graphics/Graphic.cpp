/*
 * Keeps what a graphic has drawn until something changes. Setters compare first, so setting an
 * equal value costs nothing; a real change marks the painted data as stale and puts the graphic on
 * its canvas's list, where the `listed` flag holds it to one entry.
 */
#include "engine/interface/graphics/Graphic.h"

#include "base/PerRun.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/render/Material.h"

Graphic::Graphic() = default;
Graphic::Graphic(const Graphic& other) = default;
Graphic::~Graphic() = default;

const Own<Material>& Graphic::CommonMaterial() const {
  static PerRun<Own<Material>> common;
  if (!*common) common = Material::Of("Interface/Default");
  return common;
}

void Graphic::SetMaterial(const Own<Material>& material) {
  if (material == material_) return;
  material_ = material;
  Repaint();
}

void Graphic::SetColor(const Color& color) {
  if (color == color_) return;
  color_ = color;
  Repaint();
}

void Graphic::SetTint(const Color& tint) {
  if (tint == tint_) return;
  tint_ = tint;
  Repaint();
}

void Graphic::OnEnable() {
  Visual::OnEnable();
  painted_->stale = true;
}

// Listed but not marked as stale, unlike in `Repaint`: only its place has changed, not its looks.
void Graphic::OnMoved() { MarkForPaint(); }

void Graphic::Repaint() {
  painted_->stale = true;
  MarkForPaint();
}

void Graphic::MarkForPaint() {
  if (painted_->listed) return;
  Canvas* canvas = this->canvas();
  auto* picture = canvas ? static_cast<CanvasPicture*>(canvas->picture->Get()) : nullptr;
  if (!picture) return;  // a canvas that is drawn for the first time asks them all
  painted_->listed = true;
  picture->Add(*this);
}
