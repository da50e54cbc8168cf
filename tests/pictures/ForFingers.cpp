/*
 * Lists what a finger would miss on the screen as it is now. The canvases are walked for things
 * that can be pressed, each with the area one sees of it in pixels; then each is judged by its
 * size and each pair by its distance, in millimetres. An empty answer means that nothing was
 * found.
 */
#include "tests/pictures/ForFingers.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Screen.h"

namespace ForFingers {
namespace {

using Quelt::UI::QueltPhoneSize;

struct Pressed {
  const Node* node;
  Rect area;
};

// Takes the screen to be 68 mm high on a phone and 150 mm elsewhere: 54 of 540 pixels on a phone
// are 6.8 mm.
float Millimetres(float pixels) { return pixels / Screen::Size().y * (QueltPhoneSize::IsPhone() ? 68.0f : 150.0f); }

// The middle of what one sees of it is free, and it isn't just leaving its list.
bool CanBePressed(Node& node, Rect& area) {
  const auto* control = node.Get<Control>();
  if ((control && !control->Usable()) || Group::Of(node).alpha < 0.5f) return false;
  const Rect whole = PixelArea(node, node.Get<Box>()->rect());
  area = Common(SeenArea(node, node.Get<Box>()->rect()), {0, 0, Screen::Size().x, Screen::Size().y});
  // What is cut off by more than a twentieth either way is left out: a button 100 pixels high of
  // which 90 show isn't judged.
  if (area.width < 1 || area.height < 0.95f * whole.height || area.width < 0.95f * whole.width) return false;
  const Hit hit = Hits::First(area.center());
  return hit && hit.node->IsBelow(node);
}

void Collect(Node& node, std::vector<Pressed>& found) {
  if (!node.active()) return;
  Rect area;
  // The box is asked for first, as CanBePressed() reads it unasked.
  if (node.Get<Box>() && (Events::Handles<ClickHandler>(node) || node.Get<Slider>()) && CanBePressed(node, area))
    found.push_back({&node, area});
  for (Node* child : node.children()) Collect(*child, found);
}

// How far their middles are apart, across the gap between them.
float Apart(const Rect& a, const Rect& b) {
  const Vector2 away = a.center() - b.center();
  const float x = std::abs(away.x), y = std::abs(away.y);
  // Beside means that the middles are at least half of both widths apart, with one pixel to spare:
  // widths of 40 and 60 need 49. Below is the same with heights.
  const bool beside = x * 2 >= a.width + b.width - 2, below = y * 2 >= a.height + b.height - 2;
  // Areas that overlap both ways, such as a button within a larger one, count as endlessly far
  // apart and are never reported.
  return beside && below ? std::hypot(x, y) : beside ? x : below ? y : 1e9f;
}

std::string NameOf(const Node& node) { return (node.parent() ? node.parent()->name + "/" : "") + node.name; }

std::string Line(const char* what, float pixels, const std::string& who) {
  char size[32];
  std::snprintf(size, sizeof size, "%s %.1f mm: ", what, static_cast<double>(Millimetres(pixels)));
  return size + who + "\n";
}

}  // namespace

std::string All() {
  // Together they let a single thing be as small as 2.8 mm, about 22 pixels on a phone 540 high,
  // while neighbours need 6.2 mm from middle to middle.
  constexpr float Least = 6.2f, Reach = 3.4f;  // a touch beside a button is meant for it
  std::vector<Pressed> all;
  for (Canvas* canvas : Canvas::Sorted()) {
    // Roots only, as Collect() reaches the canvases within them by itself and would otherwise find
    // their buttons twice.
    if (canvas->isRoot() && canvas->kind() == Canvas::Kind::Overlay && canvas->enabled()) Collect(canvas->node(), all);
  }
  std::string found;
  for (size_t i = 0; i < all.size(); ++i) {
    const float size = std::min(all[i].area.width, all[i].area.height);
    if (Millimetres(size) + Reach < Least) found += Line("low", size, NameOf(*all[i].node));
    // Starts behind i, so each pair is named once and nothing is compared with itself.
    for (size_t j = i + 1; j < all.size(); ++j) {
      const float apart = Apart(all[i].area, all[j].area);
      if (Millimetres(apart) < Least) found += Line("near", apart, NameOf(*all[i].node) + " | " + NameOf(*all[j].node));
    }
  }
  return found;
}

}  // namespace ForFingers

std::string HardToPress() { return ForFingers::All(); }
