#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"

// Something that a canvas shows and the pointer can hit: an image, a label, a shape. It belongs to the nearest
// canvas above, and draws over what comes before it in the tree.
class Visual : public Component {
 public:
  bool pointerTarget = true;

  Box& box() const { return node().Need<Box>(); }
  Canvas* canvas() const { return canvas_->Get(); }  // none while hidden

  virtual bool Hit(Vector2 point) const;  // in units of its box; by default all within its rectangle

  void OnEnable() override;
  void OnDisable() override;
  void OnParentChanged(Keep) override;
  void Rejoin();  // finds its canvas again

 private:
  Live<Ref<Canvas>> canvas_;
};
