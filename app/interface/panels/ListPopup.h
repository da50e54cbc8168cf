#pragma once
#include "base/Action.h"
#include "engine/interface/canvas/Box.h"

class Canvas;
class TextField;

namespace Quelt::Creator {

// What lists that open at a field have in common: a card over everything else on the canvas. A press beside it and
// Escape close it, and most have a field to search in above the list.
class ListPopup {
 public:
  static constexpr float Pad = 8, Gap = 5, Margin = 8;  // the gap is also that below the search
  static float SearchHeight(const Node& layer);

  static Node& AddLayer(::Canvas& canvas, std::string name);  // hidden until it is filled
  static Box& AddPanel(Node& layer, const Action<>& close);
  static TextField& AddSearch(Box& panel, std::string_view key);
  // Shows the layer. With a keyboard on the desk, one can type what one looks for at once.
  static void HoldFocus(Node& layer, const Action<>& close, const Ref<TextField>& search);
  static Rect AreaOf(const Box& field, const Box& layer);  // from the lower left corner
  // Below the field, or above it where there is more room; lower than it wants to be where neither has enough, so that
  // the field and what is beyond it can still be read. `width` is that of all that opens there.
  static void Place(Box& panel, const Rect& field, Vector2 wanted, float width);
};

}  // namespace Quelt::Creator
