#pragma once
#include <optional>

#include "app/classroom/strokes/WhiteboardStroke.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"

namespace Quelt::Whiteboard {

// Paints strokes into the picture of a board: one board at a time, between `Begin` and `End`.
class WhiteboardPainter {
 public:
  static constexpr size_t Capacity = 4096;  // bands that are drawn together
  static constexpr float Margin = 1.5f;     // texels around a band, for its soft edge
  static constexpr size_t All = SIZE_MAX;

  static bool Ready();  // false where its shader doesn't work: boards then show nothing new
  static Own<RenderTarget> CreateTarget(int width, int height);

  // Erasers bring back the paper, a picture of the same size; none is white.
  static bool Begin(RenderTarget& target, const Texture* paper = nullptr);
  static void Only(std::optional<PixelRect> part);  // from now on nothing else changes
  static void Wipe();                               // back to the paper
  // From this point on, joined to what was painted before, up to the point before the other one.
  static void Add(const WhiteboardStroke& stroke, size_t from = 0, size_t to = All);
  static void End();

 private:
  static void Segment(Vector2 a, Vector2 b, float radius, Ink ink);
  static void Flush();
};

}  // namespace Quelt::Whiteboard
