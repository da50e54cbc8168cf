#include "tests/pictures/OutOfPlace.h"

#include <algorithm>
#include <set>

#include "app/interface/screen/VisualArea.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"

namespace Places {

constexpr float Slack = 4;  // pixels that nobody sees

std::string NameOf(const Node& node) { return (node.parent() ? node.parent()->name + "/" : "") + node.name; }

// The layout that gives a node its place.
const LayoutGroup* GroupOf(const Node& node) {
  const auto* size = node.Get<LayoutSize>();
  const auto* group = node.parent() ? node.parent()->Get<LayoutGroup>() : nullptr;
  return group && group->enabled() && !(size && size->enabled() && size->ignored()) ? group : nullptr;
}

bool IsSeen(const Graphic& graphic, const Rect& area) {
  constexpr float Faint = 0.25f;
  if (!graphic.enabled() || !graphic.node().shown() || graphic.color().a < Faint) return false;
  if (Group::Of(graphic.node()).alpha < 0.5f) return false;
  const Rect seen = Common(SeenArea(graphic.node(), area), {0, 0, Screen::Size().x, Screen::Size().y});
  return seen.width >= 1 && seen.height >= 1;
}

// Its row or column, or one around that, that it sticks out of. A group with less than no padding means it so.
const Node* LeftBehind(const Node& node, const Rect& area) {
  const Node* at = &node;
  for (const LayoutGroup* group = GroupOf(*at); group; group = GroupOf(*at)) {
    at = at->parent();
    const Rect room = PixelArea(*at, at->Get<Box>()->rect());
    const Padding& pad = group->padding();
    const float left = std::min(pad.left, 0.0f), right = std::min(pad.right, 0.0f);
    if (left < 0 || right < 0) return nullptr;
    if (area.x < room.x - Slack || area.right() > room.right() + Slack) return at;
    const bool hasNext = GroupOf(*at);  // above or below: a bar that stands alone may be lower than its buttons
    if (hasNext && (area.y < room.y - Slack || area.top() > room.top() + Slack)) return at;
  }
  return nullptr;
}

// Words that may be cut say so themselves.
bool IsSqueezed(const Label& label) {
  if (label.format().overflow != Overflow::Show || !GroupOf(label.node())) return false;
  constexpr float Air = 0.4f;  // of a letter's height: a line has as much above and below it
  return VisualArea(label).height > label.box().height() + Air * label.layout().size();
}

void Look(Canvas& canvas, std::set<std::string>& found) {
  for (const Canvas::Part& part : canvas.Parts()) {
    if (part.canvas) {
      Look(*part.canvas, found);
      continue;
    }
    const auto* graphic = dynamic_cast<const Graphic*>(part.visual);
    const Rect own = graphic ? VisualArea(*graphic) : Rect();
    if (!graphic || !IsSeen(*graphic, own)) continue;
    const Node& node = graphic->node();
    if (const auto* label = dynamic_cast<const Label*>(graphic); label && IsSqueezed(*label))
      found.insert("squeezed: " + label->text().substr(0, label->text().find('\n')) + "\n");
    else if (const Node* around = LeftBehind(node, PixelArea(node, own)))
      found.insert("sticks out: " + NameOf(node) + " of " + NameOf(*around) + "\n");
  }
}

}  // namespace Places

std::string OutOfPlace() {
  std::set<std::string> found;
  for (Canvas* canvas : Canvas::Sorted()) {
    if (canvas->isRoot() && canvas->kind() == Canvas::Kind::Overlay && canvas->enabled()) Places::Look(*canvas, found);
  }
  std::string lines;
  for (const std::string& line : found) lines += line;
  return lines;
}
