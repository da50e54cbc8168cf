/*
 * Paints strokes as batches of soft-edged bands into a board's render target. `Begin` opens the
 * one shared `pass`, `Add` turns points into segments of four corners each, `Flush` draws those
 * gathered so far, and `End` renews the mips where something changed. Bands wait in the lasting
 * `Brush`, so whatever alters the clip or clears the picture has to flush first, or they would be
 * drawn under the new conditions.
 */
#include "app/classroom/boards/WhiteboardPainter.h"

#include "base/Log.h"
#include "engine/device/GpuProgram.h"
#include "engine/device/MipParts.h"
#include "engine/device/VertexStream.h"

namespace Quelt::Whiteboard {

namespace {

// The four corners of a band differ in `place` alone; each carries both ends, the radius and the
// ink of the whole band.
struct Corner {
  Vector2 place;
  Vector4 ends;
  float radius;
  Ink ink;  // without any alpha: the paper
};

struct Brush {
  GpuProgram program{"whiteboard"};
  int size = program.Find("size"), paper = program.Find("paper");
  VertexStream stream{{{0, 2, VertexField::Float, offsetof(Corner, place)},
                       {1, 4, VertexField::Float, offsetof(Corner, ends)},
                       {2, 1, VertexField::Float, offsetof(Corner, radius)},
                       {3, 4, VertexField::Share, offsetof(Corner, ink)}},
                      sizeof(Corner)};
  std::vector<Corner> corners;
  std::vector<uint32_t> indices;

  Brush() {
    if (!program) Log::Warning("[Whiteboard] The brush shader is missing or unsupported here; boards will not draw.");
    corners.reserve(WhiteboardPainter::Capacity * 4);
    indices.reserve(WhiteboardPainter::Capacity * 6);
    // Two triangles for each band: the second one, with corners 4 to 7, gets 4, 5, 6 and 4, 6, 7.
    // The pattern doesn't depend on the strokes, so it is laid out once for a full batch and
    // `Flush` takes the front of it.
    for (uint32_t corner = 0; corner < WhiteboardPainter::Capacity * 4; corner += 4) {
      for (uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(corner + i);
    }
  }
  static Brush& Get() {
    static Brush& brush = *new Brush;  // as long as the device lives
    return brush;
  }
};

// A pass is open as long as `scope` holds something. Without a `part` the whole picture may
// change.
struct Pass {
  std::optional<TargetScope> scope;
  RenderTarget* target = nullptr;
  Vector2 size;
  std::optional<PixelRect> part;
  const Texture* paper = nullptr;
  std::vector<PixelRect> changed;

  // Keeps the list short: from the 49th area on, each is merged into the last entry, which may
  // then cover too much but not too little. {0, 0, 10, 10} and {20, 5, 10, 10} become {0, 0, 30,
  // 15}.
  void Note(const PixelRect& area) {
    constexpr size_t Many = 48;
    if (changed.size() < Many) return changed.push_back(area);
    PixelRect& last = changed.back();
    const int x = std::min(last.x, area.x), y = std::min(last.y, area.y);
    last = {x, y, std::max(last.x + last.width, area.x + area.width) - x,
            std::max(last.y + last.height, area.y + area.height) - y};
  }
};
Pass pass;

}  // namespace

bool WhiteboardPainter::Ready() { return bool(Brush::Get().program); }

Own<RenderTarget> WhiteboardPainter::CreateTarget(int width, int height) {
  TargetOptions options;
  options.mips = true;
  options.anisotropy = 4;
  options.depth = false;
  auto target = Make<RenderTarget>(width, height, options);
  target->name = "Whiteboard";
  return target;
}

// After false the caller must not go on: if another pass is open, strokes added now would land in
// its picture.
bool WhiteboardPainter::Begin(RenderTarget& target, const Texture* paper) {
  if (pass.scope || !Ready()) return false;
  pass.scope.emplace(target);
  pass.target = &target;
  pass.size = {static_cast<float>(target.width()), static_cast<float>(target.height())};
  pass.paper = paper;
  pass.part.reset();
  pass.changed.clear();
  Brush::Get().corners.clear();
  return true;
}

// Bands gathered before belong to the former clip, hence the flush. The part is noted here as a
// whole, so `Wipe` and `Add` note nothing while it is set.
void WhiteboardPainter::Only(std::optional<PixelRect> part) {
  if (!pass.scope) return;
  Flush();
  pass.part = part;
  if (part) pass.Note(*part);
  Device::SetClip(part);
}

void WhiteboardPainter::Wipe() {
  if (!pass.scope) return;
  Flush();
  // The whole picture takes the place of all areas noted so far.
  if (!pass.part) pass.changed = {{0, 0, static_cast<int>(pass.size.x), static_cast<int>(pass.size.y)}};
  if (!pass.paper) return Device::Clear(Color{1, 1, 1, 1}, false);
  // One band from corner to corner, as wide as it takes: at 400 by 300 its radius is 500, while
  // the farthest corner lies 240 from the diagonal. Ink without alpha brings back the paper.
  Segment({}, pass.size, pass.size.Length(), {});
}

void WhiteboardPainter::Add(const WhiteboardStroke& stroke, size_t from, size_t to) {
  to = std::min(to, stroke.Points.size());
  if (!pass.scope || from >= to) return;
  // The width is a share of the longer side: a hundredth of `Full` on 2000 by 1000 texels is 20
  // wide, so the radius is 10. The lower bound keeps thin lines from vanishing on small pictures.
  const float radius = std::max(
      static_cast<float>(stroke.Width / WhiteboardStroke::Full) * std::max(pass.size.x, pass.size.y) / 2, 0.6f);
  const Ink ink = stroke.Erase ? Ink{} : Ink{stroke.Color.r, stroke.Color.g, stroke.Color.b, 255};
  // Points run up to `Full` on both axes, so each axis has its own scale.
  const Vector2 scale = pass.size / static_cast<float>(WhiteboardStroke::Full);
  const auto at = [&](size_t i) {
    const uint32_t point = stroke.Points[i];
    return scale *
           Vector2{static_cast<float>(WhiteboardStroke::U(point)), static_cast<float>(WhiteboardStroke::V(point))};
  };
  if (!pass.part) {
    // The point before `from` counts too, since the first new band starts there.
    Vector2 low = at(from > 0 ? from - 1 : 0), high = low;
    for (size_t i = from; i < to; ++i) {
      const Vector2 place = at(i);
      low = {std::min(low.x, place.x), std::min(low.y, place.y)};
      high = {std::max(high.x, place.x), std::max(high.y, place.y)};
    }
    const float around = radius + Margin;
    // Casts cut off towards zero, so the area is widened by whole texels: from 6.7 to 24.1 it
    // becomes 5 to 26.
    const int x = static_cast<int>(low.x - around) - 1, y = static_cast<int>(low.y - around) - 1;
    pass.Note({x, y, static_cast<int>(high.x + around) + 2 - x, static_cast<int>(high.y + around) + 2 - y});
  }
  // It begins with a dot, so that it looks the same whether it was painted in one go or as it grew.
  if (from == 0) Segment(at(0), at(0), radius, ink);
  Vector2 last = at(from > 0 ? from - 1 : 0);
  // With `from` 5 and `to` 8 this paints 4–5, 5–6 and 6–7; with `from` 0 it starts at 0–1, after
  // the dot.
  for (size_t i = std::max<size_t>(from, 1); i < to; ++i) {
    const Vector2 next = at(i);
    Segment(last, next, radius, ink);
    last = next;
  }
}

void WhiteboardPainter::Segment(Vector2 a, Vector2 b, float radius, Ink ink) {
  const float r = radius + Margin;
  if (pass.part) {
    const PixelRect& part = *pass.part;
    const auto [left, right] = std::minmax(a.x, b.x);
    const auto [low, high] = std::minmax(a.y, b.y);
    if (right + r < static_cast<float>(part.x) || left - r > static_cast<float>(part.x + part.width) ||
        high + r < static_cast<float>(part.y) || low - r > static_cast<float>(part.y + part.height))
      return;
  }
  std::vector<Corner>& corners = Brush::Get().corners;
  // The indices reach no further than this many bands.
  if (corners.size() == Capacity * 4) Flush();
  const float length = (b - a).Length();
  // A dot has no direction, and dividing by its length would fail, so it takes the x axis. The
  // band reaches beyond both ends by `r`: from (10, 10) to (20, 10) with radius 2 it spans 6.5 to
  // 23.5 and 6.5 to 13.5.
  const Vector2 along = (length > 0.0001f ? (b - a) / length : Vector2{1, 0}) * r, aside{along.y, -along.x};
  const Vector4 ends{a.x, a.y, b.x, b.y};
  for (Vector2 place : {a - along + aside, a - along - aside, b + along - aside, b + along + aside})
    corners.push_back({place, ends, radius, ink});
}

void WhiteboardPainter::Flush() {
  Brush& brush = Brush::Get();
  if (brush.corners.empty()) return;
  // Four corners need six indices: ten bands have 40 and 60.
  const std::span<const uint32_t> indices = std::span(brush.indices).first(brush.corners.size() / 4 * 6);
  brush.stream.Fill(std::span<const Corner>(brush.corners), indices);
  brush.program.Set(brush.size, pass.size);
  brush.program.Set(brush.paper, 0);
  Device::Use(brush.program);
  Device::Bind(0, pass.paper ? pass.paper : &Texture::White());
  Device::SetState(DrawState::Flat());
  brush.stream.Draw();
  brush.corners.clear();
}

void WhiteboardPainter::End() {
  if (!pass.scope) return;
  Flush();
  // After the last flush, as the smaller levels are made from the finished picture.
  UpdateMips(*pass.target, pass.changed);
  pass.scope.reset();
  pass.paper = nullptr;
}

}  // namespace Quelt::Whiteboard
