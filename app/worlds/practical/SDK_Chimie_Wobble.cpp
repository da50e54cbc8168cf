/*
 * Holds the amount, name and colour of a vessel's liquid and draws it by cutting the vessel's
 * inner mesh at the surface. A change of amount or colour, or a movement, wakes it; OnLateFrame
 * then redraws and rests once the surface has stopped swinging.
 */
#include "app/worlds/practical/SDK_Chimie_Wobble.h"

#include "app/lab/glass/GlassShapes.h"

using namespace Quelt::Interactables;

void SDK_Chimie_Wobble::OnCreate() {
  auto* surface = node().Get<MeshRenderer>();
  if (surface) surface->SetMesh(GlassShapes::Inside(shape));
}

bool SDK_Chimie_Wobble::AddLiquide(float ulLiquide) {
  if (amount_ + ulLiquide > Capacity) return false;
  amount_ += ulLiquide;
  Wake();
  return true;
}

bool SDK_Chimie_Wobble::RemoveLiquide(float ulLiquide) {
  constexpr float Drop = 0.001f;  // what rounding leaves
  if (!Hasliquide()) return false;
  amount_ -= ulLiquide;
  // Taking more than there is also ends here, at exactly 0. The name goes with the last drop, so
  // whoever needs it must read it before.
  if (amount_ < Drop) {
    amount_ = 0;
    name_ = Nothing;
  }
  Wake();
  return true;
}

void SDK_Chimie_Wobble::SetColor(const Color& color) {
  color_ = color;
  Wake();
}

void SDK_Chimie_Wobble::ResetLiquide() {
  amount_ = saved_.amount;
  name_ = saved_.name;
  SetColor(saved_.color);
}

void SDK_Chimie_Wobble::OnLateFrame() {
  constexpr float Full = 0.85f;    // of the height of the vessel
  constexpr float Narrow = 0.65f;  // vessels are narrower below: a little already stands high
  auto* layer = node().Get<MeshRenderer>();
  if (!layer) return Rest();
  const bool swings = swing_->Follow(node());
  if (Hasliquide()) {
    const Matrix4& world = node().world();
    // The power lifts small amounts: a tenth of the capacity stands at about 0.22 of the usable
    // height.
    const float share = std::pow(Clamp01(amount_ / Capacity), Narrow), high = (shape.top - shape.bottom) * Full;
    const Vector3 low = world.Point(Up * shape.bottom), top = world.Point(Up * shape.top);
    // It gathers at the end that is lower now.
    const Vector3 ground = low.y < top.y ? low : top;
    // A tipped vessel is less tall, so the level sinks with it, but never below 0.3 of its upright
    // height.
    const float upright = std::max(std::abs(world.Direction(Up).Unit().y), 0.3f);
    // The least share of 0.06 keeps even a trace visible.
    const float height = high * std::max(share, 0.06f) * upright;
    LiquidCut{ground + Up * height, swing_->Normal(), ground - Up * 0.01f, color_.WithAlpha(0.9f),
              Lerp(color_, {1, 1, 1, 1}, 0.25f)}
        .Show(*layer);
  } else {
    layer->SetEnabled(false);
  }
  if (!swings) Rest();
}
