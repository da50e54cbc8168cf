/*
 * Turns pointer and key events over a square of cells into straight lines and single cells, and
 * passes them on through picked, tapped and pointed. A press remembers its cell, the drag starts
 * from there, each move snaps the line's end and lays the bar over it, and the release reports
 * both ends. sx is 0 or more only while a line is being drawn, which is how the handlers know a
 * drag is under way. Lay and Centre are static and take all sizes as arguments, so that finished
 * marks can be laid by the same sums.
 */
#include "app/activity/questions/words/WordSearchDrag.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "base/Numbers.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using UI::QueltSprites;

WordSearchDrag& WordSearchDrag::On(Box& box, int size, Vector2 cell, Vector2 step, Node& marks, const Color& colour) {
  return box.node().Add<WordSearchDrag>([&](WordSearchDrag& made) {
    made.tinted = false;
    made.n = size;
    made.cell = cell;
    made.step = step;
    // No gap follows the last cell: 10 cells of 30 with steps of 34 span 340 - 4 = 336.
    made.span = step * static_cast<float>(size) - (step - cell);
    made.bar = Capsule(marks, colour);
    made.bar->node().SetActive(false);
  });
}

Image& WordSearchDrag::Capsule(Node& marks, const Color& colour, bool outline) {
  Box& box = UI::QueltUIFactory::Rect(marks, "Capsule");
  box.SetPivot({0.5f, 0.5f}).SetAnchors({0.5f, 0.5f});
  Image& image = box.node().Add<Image>();
  image.SetSprite(outline ? QueltSprites::RoundedOutline(16, 3) : QueltSprites::Rounded(16))
      .SetMode(Image::Mode::Sliced);
  image.SetColor(colour);
  image.pointerTarget = false;
  return image;
}

// Measured from the middle of the square with y upwards, while rows count downwards. With the
// sizes 30, 34 and 336, cell 0, 0 lies at -153, 153.
Vector2 WordSearchDrag::Centre(int x, int y, Vector2 cell, Vector2 step, Vector2 span) {
  return {cell.x / 2 + static_cast<float>(x) * step.x - span.x / 2,
          span.y / 2 - static_cast<float>(y) * step.y - cell.y / 2};
}

void WordSearchDrag::Lay(Image& capsule, int fromX, int fromY, int toX, int toY, Vector2 cell, Vector2 step,
                         Vector2 span) {
  const Vector2 from = Centre(fromX, fromY, cell, step, span), to = Centre(toX, toY, cell, step, span);
  const Vector2 way = to - from;
  // Half of this reaches beyond each centre, so a line of a single cell still has a visible mark.
  const float wide = std::min(cell.x, cell.y) * 0.9f;
  capsule.box().SetSizeDelta({way.Length() + wide, wide});
  capsule.box().SetAnchoredPosition((from + to) / 2);
  capsule.node().SetLocalRotation(Quaternion::Euler({0, 0, std::atan2(way.y, way.x) * ToDegrees}));
}

// From 2, 2 to 6, 5 the angle is about 37 degrees and rounds to 45, so both steps are 1, the
// longer side gives length 4, and the line ends at 6, 6. In a square of 6 cells it is shortened to
// 5, 5.
void WordSearchDrag::Snap(int column, int row) {
  const int wide = column - sx, high = row - sy;
  ex = sx;
  ey = sy;
  if (!wide && !high) return;
  const float eighth = Pi / 4;
  const float turn = Numbers::Round(std::atan2(static_cast<float>(high), static_cast<float>(wide)) / eighth) * eighth;
  const int dx = Numbers::RoundToInt(std::cos(turn)), dy = Numbers::RoundToInt(std::sin(turn));
  int length = !dx ? std::abs(high) : !dy ? std::abs(wide) : std::max(std::abs(wide), std::abs(high));
  while (length > 0 && !Has(sx + dx * length, sy + dy * length)) --length;
  ex = sx + dx * length;
  ey = sy + dy * length;
}

WordSearchDrag::Place WordSearchDrag::Cell(const PointerEvent& event, bool nearest) const {
  const std::optional<Vector2> point = event.PointOn(Square());
  if (!point) return {};
  int x = Numbers::ToInt(std::floor((point->x + span.x / 2) / step.x));
  int y = Numbers::ToInt(std::floor((span.y / 2 - point->y) / step.y));
  // While dragging, a pointer beyond the edge keeps the line at the nearest cell; a press or a tap
  // out there counts for nothing.
  if (nearest) return {std::clamp(x, 0, n - 1), std::clamp(y, 0, n - 1)};
  return Has(x, y) ? Place{x, y} : Place{};
}

void WordSearchDrag::Show() {
  if (!bar) return;
  bar->node().SetActive(true);
  bar->node().SetIndex(static_cast<int>(bar->node().parent()->children().size()) - 1);
  Lay(*bar, sx, sy, ex, ey, cell, step, span);
}

void WordSearchDrag::OnPointerDown(PointerEvent& event) {
  Control::OnPointerDown(event);
  pressed_ = Cell(event, false);
}

void WordSearchDrag::OnPointerClick(PointerEvent& event) {
  if (sx >= 0 || event.button != PointerEvent::Left || !Usable() || Clock::RealTime() < restsUntil) return;
  if (const Place at = Cell(event, false); at.x >= 0) tapped(at.x, at.y);
}

void WordSearchDrag::OnDragBegin(PointerEvent& event) {
  // Cleared first, so that a refused drag leaves OnDrag and OnDragEnd nothing to work on.
  sx = -1;
  if (pressed_.x < 0 || event.button != PointerEvent::Left || !Usable()) return;
  sx = ex = pressed_.x;
  sy = ey = pressed_.y;
  Show();
}

void WordSearchDrag::OnDrag(PointerEvent& event) {
  const Place at = Cell(event, true);
  if (sx < 0 || at.x < 0) return;
  Snap(at.x, at.y);
  Show();
}

void WordSearchDrag::OnDragEnd(PointerEvent&) {
  if (sx < 0) return;
  if (bar) bar->node().SetActive(false);
  // The line is over before picked runs, so its handler sees sx at -1. A line that ends where it
  // began reports nothing.
  const Place from{std::exchange(sx, -1), sy};
  if (ex != from.x || ey != from.y) picked(from.x, from.y, ex, ey);
}

void WordSearchDrag::OnDragCancel(PointerEvent&) {
  sx = -1;
  if (bar) bar->node().SetActive(false);
}

// At an edge the arrow is left to others, so that the keys can leave the square.
void WordSearchDrag::OnKeys(bool& taken) {
  constexpr std::tuple<Key, int, int> Ways[] = {
      {Key::Left, -1, 0}, {Key::Right, 1, 0}, {Key::Up, 0, -1}, {Key::Down, 0, 1}};
  for (const auto& [key, dx, dy] : Ways) {
    if (!Usable() || !Keyboard::Struck(key)) continue;
    // The first arrow, whichever it is, only enters the square at its upper left.
    const Place next = keys_.x < 0 ? Place{0, 0} : Place{keys_.x + dx, keys_.y + dy};
    if (!Has(next.x, next.y)) continue;
    Keyboard::Take(key);
    taken = true;
    keys_ = next;
    pointed(keys_.x, keys_.y);
  }
}

void WordSearchDrag::OnSubmit() {
  if (Usable() && keys_.x >= 0) tapped(keys_.x, keys_.y);
}

}  // namespace Quelt::Creator
