#pragma once
#include <cstdint>
#include <vector>

#include "base/Math.h"
#include "base/Object.h"

namespace Quelt::Whiteboard {

struct Ink {
  uint8_t r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Ink&) const = default;
};

// A part of a board, in the numbers of packed points. Edges belong to it.
struct Area {
  int left = 0, bottom = 0, right = -1, top = -1;
  bool Empty() const { return right < left || top < bottom; }
  bool Meets(const Area& other) const {
    return left <= other.right && other.left <= right && bottom <= other.top && other.bottom <= top;
  }
  Area Shared(const Area& other) const {
    return {std::max(left, other.left), std::max(bottom, other.bottom), std::min(right, other.right),
            std::min(top, other.top)};
  }
  void Add(const Area& other);
  bool operator==(const Area&) const = default;
};

// A line on a board: its points, its ink, and whose it is. Once it is finished it never changes.
class WhiteboardStroke final : public Object {
 public:
  static constexpr int MaxPoints = 240;  // of the longest that is drawn in one go; the line goes on in the next
  static constexpr double Full = 65535;  // that many steps make a side of the board

  WhiteboardStroke() { Points.reserve(32); }

  int32_t Author = 0;  // the player's number in the room; 0 outside of one, and for what features draw
  int32_t Id = 0;      // among its author's
  int32_t Group = 0;   // undone together: the number of the first of them
  Ink Color;
  uint16_t Width = 0;  // as a share of the board's longest side
  bool Erase = false;
  std::vector<uint32_t> Points;  // how far across in the upper half, how far up in the lower one
  // For a stroke that somebody else is drawing: its first points may be missing here, or some in the middle.
  int32_t Offset = 0;
  bool Broken = false;

  static int64_t MakeKey(int32_t author, int32_t id) {
    return static_cast<int64_t>(static_cast<uint64_t>(static_cast<uint32_t>(author)) << 32 | static_cast<uint32_t>(id));
  }
  int64_t Key() const { return MakeKey(Author, Id); }

  static uint32_t Pack(uint16_t u, uint16_t v) { return static_cast<uint32_t>(u) << 16 | v; }
  static uint32_t Pack(Vector2 uv) { return Pack(Quantize(uv.x), Quantize(uv.y)); }
  static uint16_t U(uint32_t point) { return static_cast<uint16_t>(point >> 16); }
  static uint16_t V(uint32_t point) { return static_cast<uint16_t>(point); }
  static uint16_t Quantize(float share);

  // On a board with such sides.
  static float Distance(uint32_t a, uint32_t b, float across, float up);
  // Points of a line of this width that are nearer to one another add nothing to it.
  static float MinimumStep(uint16_t width);

  Own<WhiteboardStroke> Continue(int32_t id) const;  // the same pen, and no points yet
  // The area it covers, from this point on. `across` and `up` are the board's sides, the longer one being 1.
  Area Covers(float across, float up, size_t from = 0) const;
};

}  // namespace Quelt::Whiteboard
