#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/HitTester.h"

// Shows of everything below its node only what lies within its box.
class ClipBox final : public Component, public SizeHandler, public HitFilter {
 public:
  struct Margins {
    float left = 0, bottom = 0, right = 0, top = 0;
    bool operator==(const Margins&) const = default;
  };
  const Margins& padding() const { return padding_; }
  float softness() const { return softness_; }
  void SetPadding(const Margins& padding);  // inwards; below 0 it reaches outwards
  void SetSoftness(float units);            // what lies so near to the edge fades out
  Rect area() const;
  bool LetsThrough(Vector2 pixel, const View* view) const override;

  void OnEnable() override;
  void OnDisable() override;
  void OnMoved() override;
  void OnResized() override { OnMoved(); }

 private:
  Margins padding_;
  float softness_ = 0;
};

// Shows of everything below its node only what lies within the shape of its own graphic, with smooth edges.
class ShapeMask final : public Component, public SizeHandler, public HitFilter {
 public:
  bool showsGraphic() const { return showsGraphic_; }
  void SetShowsGraphic(bool shows);
  bool LetsThrough(Vector2 pixel, const View* view) const override;  // by its box

  void OnEnable() override;
  void OnDisable() override;
  void OnMoved() override;
  void OnResized() override { OnMoved(); }

 private:
  bool showsGraphic_ = true;
};
