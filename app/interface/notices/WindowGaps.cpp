#include "app/interface/notices/WindowGaps.h"

#include <algorithm>

#include "app/interface/screen/VisualArea.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

WindowGaps::WindowGaps(const Node& window) {
  const Canvas* canvas = Canvas::Of(window);
  if (!canvas || canvas->Root().kind() != Canvas::Kind::Overlay) return;  // in a headset it floats in the room
  for (const Label* label : window.AllBelow<Label>(false)) Add(label->node(), VisualArea(*label));
  for (const Control* control : window.AllBelow<Control>(false))
    Add(control->node(), control->node().Get<Box>()->rect());
  // The bar of a studio is one thing, though there is air between its buttons.
  for (const char* name : {"Bar", "Header"}) {
    const Node* bar = window.Find(name);
    const Box* box = bar && bar->shown() ? bar->Get<Box>() : nullptr;
    if (!box || SeenArea(*bar, box->rect()).top() < Screen::Size().y - 1) continue;
    constexpr float Air = 12;
    const Rect area = box->rect();
    Add(*bar, {area.x, area.y - Air, area.width, area.height + Air});
  }
}

void WindowGaps::Add(const Node& node, const Rect& part) {
  constexpr float Large = 0.5f;  // of the screen: the veil, or a list as a whole
  const Vector2 screen = Screen::Size();
  const Rect seen = SeenArea(node, part);
  if (seen.width < 1 || seen.height < 1 || seen.width * seen.height > Large * screen.x * screen.y) return;
  taken_.push_back(seen);
}

bool WindowGaps::IsFree(const Rect& area) const {
  return std::ranges::none_of(taken_, [&](const Rect& one) { return Overlap(one, area); });
}

Rect WindowGaps::Find(const Rect& wanted) const {
  constexpr float Air = 6, Step = 10, Lower = 8;
  if (taken_.empty()) return wanted;
  const Rect lower{wanted.x, wanted.y - Lower, wanted.width, wanted.height};
  if (!IsFree(wanted) && lower.y > 0 && IsFree(lower)) return lower;  // rather than beside the middle
  const Rect& highest = *std::ranges::max_element(taken_, {}, &Rect::top);
  // Half beside the window it would look lost.
  const float left = std::ranges::min_element(taken_, {}, &Rect::x)->x,
              right = std::ranges::max_element(taken_, {}, &Rect::right)->right(),
              room = std::max(std::max(wanted.x - left, right - wanted.right()), 0.0f);
  // A notice of three lines is higher than the bar of a studio.
  const float besideTitle = std::min(highest.center().y - wanted.height / 2, Screen::Size().y - Air - wanted.height);
  for (const float y : {wanted.y, besideTitle}) {
    for (float away = 0; away <= room; away += Step) {
      for (const float x : {wanted.x - away, wanted.x + away}) {
        if (away > 0 && (x < left || x + wanted.width > right)) continue;
        if (IsFree({x - Air, y, wanted.width + 2 * Air, wanted.height})) return {x, y, wanted.width, wanted.height};
      }
    }
  }
  const Rect inside = FindAnywhere(wanted, left, right);
  return IsFree(inside) ? inside : FindAnywhere(wanted, Air, Screen::Size().x - Air);
}

Rect WindowGaps::FindAnywhere(const Rect& wanted, float left, float right) const {
  constexpr float Step = 16, FarAway = 0.1f;  // pixels of words that a pixel of the way is worth
  const Vector2 screen = Screen::Size();
  Rect best = wanted;
  float least = 1e9f;
  for (float y = Step; y + wanted.height < screen.y; y += Step) {
    for (float x = left; x + wanted.width <= right; x += Step) {
      const Rect there{x, y, wanted.width, wanted.height};
      float cost = FarAway * (there.center() - wanted.center()).Length();
      for (const Rect& words : taken_) {
        const Rect covered = Common(there, words);
        cost += covered.width * covered.height;
      }
      if (cost >= least) continue;
      least = cost;
      best = there;
    }
  }
  return best;
}

}  // namespace Quelt::UI
