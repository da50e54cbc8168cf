#pragma once
#include "app/interface/notices/OverRoom.h"
#include "app/interface/panels/CreatorUI.h"

class Camera;

namespace Quelt::Creator {

// What tools share with which one lays something out in the space by clicks: paths, outlines.
class DrawingTools {
 public:
  static constexpr int Order = 2510;  // of their canvas
  static constexpr float PickPixels = 22;
  static std::optional<Vector2> OnScreen(const Camera& view, Vector3 place);  // none: behind one
  static std::optional<Vector3> FloorUnder(Vector2 pixel);
  // The nearest of these places that the pointer is at.
  static std::optional<size_t> Under(Vector2 pixel, const std::vector<Vector3>& places, float within = PickPixels);

  static Box& Bar(::Canvas& canvas);  // at the top, for buttons
  // In the middle or, where the window is narrow, between the panel of what is chosen and the toolbox. It gets narrower
  // for that or, without a width, smaller.
  static void StandBetween(Box& piece, float width = 0, UI::OverRoom::Kind kind = UI::OverRoom::Beside);
  // A few words beside the pointer.
  static ::Label& Tip(::Canvas& canvas, ColorRole colour);
  static void ShowTip(::Label& tip, const ::Canvas& canvas, Vector2 pointer, const std::string& words);  // empty: none
};

}  // namespace Quelt::Creator
