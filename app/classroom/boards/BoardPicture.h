#pragma once
#include "app/classroom/strokes/WhiteboardHistory.h"
#include "engine/device/RenderTarget.h"

namespace Quelt::Whiteboard {

// The picture of a board. It always comes to look as if all strokes had been painted one after another in the room's
// order, however they came; but only what changed is painted.
class BoardPicture {
 public:
  static constexpr double GrowSeconds = 0.08;  // in which the piece of a line that came grows, until the next comes

  // `size`: the sides of the board in metres. `longest`: the texels of the longer one.
  BoardPicture(Vector2 size, int longest, const WhiteboardHistory& history);

  const Own<RenderTarget>& target() const { return target_; }
  void Add(const Own<WhiteboardStroke>& stroke);                            // a finished one, as a whole
  void Grow(const Own<WhiteboardStroke>& stroke, bool evenly, double now);  // it is being drawn, or has just been
  bool IsGrowing(int64_t key) const;
  void Again(const Area& area);
  void AgainAll(const std::vector<Own<WhiteboardStroke>>& background);
  bool Paint(double now);  // answers whether lines are still growing

 private:
  // A stroke whose place in the room's order isn't settled, or that isn't wholly painted. It lies above the others.
  struct Wet {
    Own<WhiteboardStroke> stroke;
    size_t shown, before;  // points
    double since;          // when it began to grow from `before`; below 0: all is shown at once
    uint64_t begun;
  };
  struct Dry {
    uint64_t at;
    Area area;
  };
  size_t ShownOf(const WhiteboardStroke& stroke) const;
  void Note(const Own<WhiteboardStroke>& stroke);
  void Settle(const Wet& wet);
  void PaintAgain(const Area* area);
  void PaintPaper(const std::vector<Own<WhiteboardStroke>>& background);

  const WhiteboardHistory& history_;
  float across_ = 1, up_ = 1;
  Own<RenderTarget> target_, paper_;  // the latter only with a background
  std::vector<Own<WhiteboardStroke>> fresh_;
  std::vector<Wet> wet_;
  std::vector<Dry> dry_;  // since the oldest wet one began
  uint64_t time_ = 0;     // counts what has dried
  std::vector<Area> again_;
  bool all_ = true;
};

}  // namespace Quelt::Whiteboard
