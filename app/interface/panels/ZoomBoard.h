#pragma once
#include <functional>

#include "engine/interface/canvas/Events.h"

// A surface larger than the box through which one sees it, for maps and for pages of blocks. People drag it, turn the
// wheel or pinch to zoom; some of what lies on it always stays in sight.
//
//   ZoomBoard& board = ZoomBoard::Build(studio->stage(), "Map");
//   board.bounds = [this] { return AreaOfAllCards(); };  // hang the cards below `board.content`
//   board.Fit();
class ZoomBoard final : public Component,
                        public DragBeginHandler,
                        public DragHandler,
                        public DragEndHandler,
                        public ScrollHandler,
                        public SizeHandler {
 public:
  // Fills its parent, with dots on its ground and buttons that zoom.
  static ZoomBoard& Build(Node& parent, std::string name);
  float minZoom = 0.25f, maxZoom = 2;
  Ref<Box> content;              // what lies on it hangs there, from the upper left corner
  std::function<Rect()> bounds;  // of all that lies on it
  struct Width {
    float clear, all;  // of what may not lie under the buttons in the lower corner, and with what may
  };
  struct Widths {
    Width whole, first;  // where not all of it has room, one begins with a part
  };
  std::function<Widths()> widths;  // else all of it keeps clear
  struct Cards {
    std::vector<Rect> chosen;  // the one that somebody works on, and what follows it
    std::vector<Rect> all;
  };
  std::function<Cards()> cards;
  float foot = 0;   // what always stands over its lower edge
  float side = 0;   // and over its right one
  Event<> changed;  // something else is in view
  Event<> grabbed;  // a drag of the surface begins

  float zoom() const { return zoom_; }
  bool IsFitted() const { return fitted_.has_value(); }  // nobody has moved it or changed its zoom
  void ZoomTo(float zoom, Vector2 pixel);                // what is seen there stays there
  void ZoomBy(float factor);                             // around the middle
  void Glide(float factor, Vector2 pixel);               // zooms smoothly
  // All of it, or its beginning; never smaller than that. A board with cards stays so until somebody moves it.
  void Fit(float least = 0.4f);
  static constexpr float Readable = 0.82f;  // cards with small print aren't smaller at first
  void Pan(Vector2 units);                  // of the canvas
  // Moves the chosen card and what follows it into sight, so far as they fit: for when another is chosen. It does so by
  // itself once there is less to see. It waits while somebody presses, and whoever drags the surface has their way.
  void ShowChosen();
  Rect Seen() const;                                    // what of the surface is in view
  Vector2 PlaceOf(Vector3 world) const;                 // on the surface
  std::optional<Vector2> PlaceAt(Vector2 pixel) const;  // none beside it
  bool IsHeld() const { return !fingers_.empty(); }     // by a finger
  Box& viewport() const { return node().Need<Box>(); }

  void OnFrame() override;
  void OnResized() override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override;

 private:
  Vector2 InSight(Vector2 place) const;
  void MoveTo(Vector2 place);
  void FindChosen();
  void GlideToChosen(float step);
  void Stay();

  std::optional<float> fitted_;         // how small it may be; none once somebody has moved it
  double showAt_ = 0;                   // 0: the chosen card needn't be looked for
  std::optional<Vector2> wantedPlace_;  // of the content
  Vector2 size_;
  float zoom_ = 1, wantedZoom_ = 0;  // 0: it doesn't glide
  Vector2 zoomPixel_;
  struct Finger {
    int id;
    Vector2 at;
  };
  std::vector<Finger> fingers_;
};
