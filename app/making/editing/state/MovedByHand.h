#pragma once

// A part of an element that has something to do when a maker moves, turns or stretches the element: by its handles, by
// typed numbers, on the map, or through an agent. Undo doesn't count: what the part changes then has entries of its
// own.
class MovedByHand {
 public:
  virtual void BeforeMove() = 0;  // again and again while it is dragged

 protected:
  ~MovedByHand() = default;
};
