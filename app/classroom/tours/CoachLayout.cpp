/*
 * Geometry for a tour card and its arrow, in a space where y grows upwards. Card() picks a spot by
 * the wanted placement, pushes it off the panels and then clamps it to the screen less Margin, so
 * later steps override earlier ones. RoomBeside() and Covers() tell whether a card of some width
 * fits next to the hole, while Beside() and PointAt() go through candidates in order and take the
 * first free one. No call changes the object.
 */
#include "app/classroom/tours/CoachLayout.h"

namespace Quelt::Tutorial {

namespace {

// A value that doesn't fit between the bounds becomes the lower one.
float Within(float value, float low, float high) { return value < low ? low : std::min(value, std::max(low, high)); }

}  // namespace

CoachLayout::Place CoachLayout::Card(Vector2 size, const std::optional<Rect>& hole, CoachPlacement where,
                                     std::span<const Rect> avoid) const {
  constexpr float LowestCard = 120, BesideArrow = 82;
  const float width = size.x, height = std::max(size.y, LowestCard);
  const Rect free = Grown(screen, -Margin);
  Place place;

  if (where == CoachPlacement::Top) {
    place.center = {screen.center().x, screen.top() - top - height / 2};
    const Rect band = Around(place.center, {width, height});
    // The 82 (ArrowSize + Margin) makes the card move even if only an arrow under the hole would
    // run into it. A hole with its bottom at 200 then puts a card 120 high at 200 - 82 - 60 = 58.
    const bool reaches = hole && hole->top() > band.y && hole->y < band.top() + BesideArrow &&
                         std::abs(hole->center().x - place.center.x) < (width + hole->width) / 2;
    if (reaches) {
      place = {{place.center.x, hole->y - ArrowSize - Margin - height / 2}, Edge::Up};
      // Nothing is left below it: the card stays above the lower edge, beside what it speaks of.
      if (place.center.y - height / 2 < free.y) place = Card(size, hole, CoachPlacement::Side, {});
    }
  } else if (where != CoachPlacement::Center && hole) {
    const Vector2 middle = hole->center();
    const Place below{{middle.x, hole->y - Gap - height / 2}, Edge::Up};
    const Place above{{middle.x, hole->top() + Gap + height / 2}, Edge::Down};
    const Place right{{hole->right() + Gap + width / 2, middle.y}, Edge::Left};
    const Place left{{hole->x - Gap - width / 2, middle.y}, Edge::Right};
    // Only the direction away from the hole must fit strictly, since the clamp at the end can
    // shift the card along the other one. With a free area from -476 to 476, a card 400 wide below
    // a hole at x = 400 reaches 600, still passes, and ends with its middle at 276.
    const auto fits = [&](const Place& one) {
      const Rect card = Around(one.center, {width, height});
      const bool upright = one.caret == Edge::Up || one.caret == Edge::Down;
      // Below and above, it can be moved sideways; beside it, up and down.
      const float aside = upright ? width : 0, up = upright ? 0 : height;
      return card.y >= free.y - up && card.top() <= free.top() + up && card.x >= free.x - aside &&
             card.right() <= free.right() + aside;
    };
    place = {{screen.center().x, free.y + height / 2}, Edge::None};
    const bool sides = where == CoachPlacement::Side;
    for (const Place* one :
         sides ? std::array{&right, &left, &below, &above} : std::array{&below, &above, &right, &left}) {
      if (!fits(*one)) continue;
      place = *one;
      break;
    }
    // No side is wide enough: it covers the edge of the window around it, not the middle.
    if (sides && (place.caret == Edge::Up || place.caret == Edge::Down)) place = {{free.right(), place.center.y}};
  } else {
    place.center = screen.center();
  }

  for (const Rect& panel : avoid) {
    // Each panel is tested against the place that the ones before it left. Right of it is tried
    // first, then left, and below it if neither side has the width.
    if (!Overlap(Around(place.center, {width, height}), panel)) continue;
    place.caret = Edge::None;
    if (panel.right() + Margin + width <= free.right()) {
      place.center.x = panel.right() + Margin + width / 2;
    } else if (panel.x - Margin - width >= free.x) {
      place.center.x = panel.x - Margin - width / 2;
    } else {
      place.center.y = panel.y - Margin - height / 2;
    }
  }
  // If the card is larger than the free area, the lower bound wins: 400 wide between -150 and 150
  // gives bounds of 50 and -50, so the middle becomes 50 and the left edge stays in view.
  place.center.x = Within(place.center.x, free.x + width / 2, free.right() - width / 2);
  place.center.y = Within(place.center.y, free.y + height / 2, free.top() - height / 2);
  // A panel that leaves no room beside it is covered after all, but not where it matters: in a lower corner, one of its
  // columns stays whole.
  const Rect card = Around(place.center, {width, height});
  const auto covers = [&](const Rect& panel) { return Overlap(card, panel); };
  if (hole && std::ranges::any_of(avoid, covers)) {
    // A hole in the upper half sends the card to the bottom corner on the other side. One in the
    // lower half leaves it alone unless the card covers the hole, and then it goes to the top.
    const bool isLow = hole->center().y < screen.center().y, isLeft = hole->center().x < screen.center().x;
    if (!isLow) place.center = {isLeft ? free.right() - width / 2 : free.x + width / 2, free.y + height / 2};
    if (isLow && covers(*hole)) place.center.y = free.top() - height / 2;
  }
  return place;
}

float CoachLayout::RoomBeside(const Rect& hole) const {
  const Rect free = Grown(screen, -Margin);
  return std::max(hole.x - free.x, free.right() - hole.right()) - Gap;
}

bool CoachLayout::Covers(float width, const Rect& hole) const {
  constexpr float Rim = 8;  // where nothing stands
  const Rect free = Grown(screen, -Margin);
  // Both sides must fail. With a free area from -476 to 476 and a hole from -100 to 200, a card of
  // 360 reaches -94 with its Gap and begins at 116 from the right, so it covers; one of 350
  // reaches only -104 and does not.
  return free.x + width + Gap > hole.x && free.right() - width < hole.right() - Rim;
}

float CoachLayout::Beside(const Rect& card, std::span<const Rect> seen, float now) const {
  constexpr float Step = 110;
  const float middle = screen.center().x, half = card.width / 2, first = screen.x + tools + half,
              last = screen.right() - map - half, left = std::max(middle - half - Step, first),
              right = std::min(middle + half + Step, last);
  // The last area is dropped when no place is free of all of them, so callers must put the most
  // important first. `now` leads the candidates, which keeps the card from jumping while its place
  // is still good.
  for (; !seen.empty(); seen = seen.first(seen.size() - 1)) {
    for (const float x : {now, middle, left, right, first, last}) {
      const Rect there{x - half, card.y, card.width, card.height};
      if (std::ranges::none_of(seen, [&](const Rect& one) { return Overlap(there, one); })) return x;
    }
  }
  return now;  // they are near, and wide
}

std::optional<CoachLayout::Arrow> CoachLayout::PointAt(const Rect& hole, const Rect& card,
                                                       std::span<const Rect> taken) const {
  constexpr float Band = 0.14f, Edge = 4, Away = ArrowGap + ArrowSize / 2;
  const Vector2 middle = hole.center();
  const Arrow right{{hole.right() + Away, middle.y}, 180}, left{{hole.x - Away, middle.y}, 0},
      below{{middle.x, hole.y - Away}, 90}, above{{middle.x, hole.top() + Away}, -90};
  using Order = std::array<const Arrow*, 4>;
  const float sideways = Band * screen.width, upwards = Band * screen.height;
  // Near an edge of the screen the inner side comes first: on a screen 1000 wide, a hole with its
  // middle less than 140 from the left edge tries the right. Elsewhere a hole over 2.5 times as
  // wide as high prefers its ends.
  const Order order = middle.x < screen.x + sideways         ? Order{&right, &below, &above, &left}
                      : middle.x > screen.right() - sideways ? Order{&left, &below, &above, &right}
                      : middle.y > screen.top() - upwards    ? Order{&below, &right, &left, &above}
                      : middle.y < screen.y + upwards        ? Order{&above, &right, &left, &below}
                      : hole.width > 2.5f * hole.height      ? Order{&right, &left, &below, &above}
                                                             : Order{&below, &above, &right, &left};
  const Rect free = Grown(screen, -Edge);
  for (const Arrow* one : order) {
    const Rect box = Around(one->center, {ArrowSize, ArrowSize});
    const bool inside = box.x >= free.x && box.y >= free.y && box.right() <= free.right() && box.top() <= free.top();
    const auto covers = [&](const Rect& other) { return Overlap(box, other); };
    if (inside && !covers(card) && std::ranges::none_of(taken, covers)) return *one;
  }
  return std::nullopt;
}

}  // namespace Quelt::Tutorial
