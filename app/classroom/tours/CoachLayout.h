#pragma once
#include <optional>
#include <span>

#include "app/classroom/tours/CoachCard.h"
#include "base/Rects.h"

namespace Quelt::Tutorial {

// Works out where a card and its arrow stand on a screen. All places are in units of the canvas, from its middle.
struct CoachLayout {
  static constexpr float Margin = 24, Gap = 22, ArrowSize = 58, ArrowGap = 12;

  enum class Edge : uint8_t { None, Up, Down, Left, Right };  // of the card, towards what it speaks of
  struct Place {
    Vector2 center;
    Edge caret = Edge::None;
    bool operator==(const Place&) const = default;
  };
  struct Arrow {
    Vector2 center;
    float angle;  // it is drawn pointing right
  };

  Rect screen;
  float top = 100;              // how far down a card at the top begins
  float tools = 92, map = 214;  // what stands at the left and at the right of it

  // `hole`: what the card speaks of, with the space around it. `avoid`: panels that it must not cover.
  Place Card(Vector2 size, const std::optional<Rect>& hole, CoachPlacement where, std::span<const Rect> avoid) const;
  float RoomBeside(const Rect& hole) const;  // the wider side
  // A card this wide has no room beside the hole, and would lie over what stands above or below it.
  bool Covers(float width, const Rect& hole) const;
  // The place of a card at the top, so that people see the light to which they walk, and themselves: in the middle, or
  // left or right of them. It stays where it is (`now`) as long as it can. Where there is no room beside all, the first
  // ones count.
  float Beside(const Rect& card, std::span<const Rect> seen, float now) const;
  // `taken`: words and buttons that the arrow must not cover.
  std::optional<Arrow> PointAt(const Rect& hole, const Rect& card, std::span<const Rect> taken = {}) const;

  static Rect Around(Vector2 center, Vector2 size) {
    return {center.x - size.x / 2, center.y - size.y / 2, size.x, size.y};
  }
};

}  // namespace Quelt::Tutorial
