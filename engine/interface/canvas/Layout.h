#pragma once
#include "engine/interface/canvas/Box.h"

class Canvas;

// Says how large its node would like to be: labels, images, groups. Several on one node may: for each figure the
// highest priority that gives one wins, of equal ones the largest. A height may depend on the width, which is
// set by then. Call `Layout::Mark` when the answer may have changed.
class Sizer {
 public:
  virtual ~Sizer() = default;
  virtual Sizes Wants(int axis) = 0;
  virtual int SizePriority() const { return 0; }
};

// Sets its own node's size. Runs when that size, or what the node asks for, has changed.
class Fitter : public Component {
 public:
  virtual void Fit(int axis) = 0;
  void OnEnable() override;
  void OnDisable() override;
};

// Widths are measured from the leaves up and set from the top down, then heights. Only what was marked is
// measured, and goes further up only where the answer is another one; so the cost follows the change.
namespace Layout {

void Mark(Node& node);              // for the next pass, also during one; hidden nodes are marked when they are shown
void Update();                      // everything that is marked, now: sizes are right when it returns
uint32_t Arranged();                // counts what was arranged so far: the same number, the same places
void Rebuild(Node& node);           // marks and updates
void FollowFinger(Canvas& canvas);  // it is for other fingers now
Sizes Wants(Box& box, int axis);    // none of them below 0
inline float Preferred(Box& box, int axis) { return Wants(box, axis).preferred; }

// For boxes, groups and fitters.
void Resized(Box& box, bool width, bool height);

}  // namespace Layout

// Sizes given by hand, which win over what the other components of the node ask for.
class LayoutSize final : public Component, public Sizer {
 public:
  LayoutSize& SetMinWidth(float value) { return Set(0, &Sizes::min, value); }
  LayoutSize& SetMinHeight(float value) { return Set(1, &Sizes::min, value); }
  LayoutSize& SetPreferredWidth(float value) { return Set(0, &Sizes::preferred, value); }
  LayoutSize& SetPreferredHeight(float value) { return Set(1, &Sizes::preferred, value); }
  LayoutSize& SetFlexibleWidth(float value) { return Set(0, &Sizes::flexible, value); }
  LayoutSize& SetFlexibleHeight(float value) { return Set(1, &Sizes::flexible, value); }
  LayoutSize& SetPriority(int priority);
  LayoutSize& SetIgnored(bool ignored);  // groups leave it where it is
  const Sizes& width() const { return sizes_[0]; }
  const Sizes& height() const { return sizes_[1]; }
  bool ignored() const { return ignored_; }

  Sizes Wants(int axis) override { return sizes_[axis]; }
  int SizePriority() const override { return priority_; }
  void OnEnable() override {
    node().Need<Box>();
    Layout::Mark(node());
  }
  void OnDisable() override { Layout::Mark(node()); }

 private:
  LayoutSize& Set(int axis, float Sizes::* field, float value);
  Sizes sizes_[2];
  int priority_ = 1;
  bool ignored_ = false;
};

// As large as the node asks for, along the axes chosen.
class ContentFitter final : public Fitter {
 public:
  enum Fit : uint8_t { Free, Min, Preferred };
  Fit width() const { return fits_[0]; }
  Fit height() const { return fits_[1]; }
  ContentFitter& SetWidth(enum Fit fit) { return Set(0, fit); }
  ContentFitter& SetHeight(enum Fit fit) { return Set(1, fit); }
  void Fit(int axis) override;

 private:
  ContentFitter& Set(int axis, enum Fit fit);
  enum Fit fits_[2] = {Free, Free};
};

// Keeps its proportions: inside the parent, covering it, or by one of its own sides.
class AspectFitter final : public Fitter {
 public:
  enum Mode : uint8_t { Free, ByWidth, ByHeight, Inside, Cover };
  Mode mode() const { return mode_; }
  float aspect() const { return aspect_; }
  AspectFitter& SetMode(Mode mode);
  AspectFitter& SetAspect(float widthByHeight);
  void Fit(int axis) override;

 private:
  Mode mode_ = Free;
  float aspect_ = 1;
};
