#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/Events.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

class QueltMotionPreview;

// The time of a motion as a bar on which one sees its poses: its two handles say which part is played, a click
// elsewhere shows that moment. Above it one lets the motion pause.
class QueltTrimBar final : public Component,
                           public DownHandler,
                           public DragHandler,
                           public DragCancelHandler,
                           public UpHandler {
 public:
  static constexpr float Least = 0.2f, Grip = 0.04f;  // seconds that remain; share of the length that grabs a handle
  struct Part {
    float from = 0, to = 0;  // seconds
  };
  static QueltTrimBar& Make(Node& parent, float length, Part part, QueltMotionPreview& preview,
                            Action<Part> changed);  // once a handle is let go
  const Part& part() const { return part_; }

  void OnLateFrame() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragCancel(PointerEvent&) override { part_ = kept_; }
  void OnPointerUp(PointerEvent& event) override;

 private:
  float TimeAt(const PointerEvent& event) const;
  void AddControls(Node& parent);
  Task<> ShowPoses(QueltAnimations::Entry entry);
  void TogglePlay();
  void ShowTimes();
  Ref<QueltButton> play_;
  Ref<::Label> time_, keeps_;
  Ref<Box> poses_, before_, after_, start_, end_, now_;  // before and after what is played, it is dark
  Ref<QueltMotionPreview> preview_;
  Action<Part> changed_;
  float length_ = 1;
  Part part_, kept_;  // the latter as it was when it was pressed
  bool showsHeld_ = false;
  int dragging_ = -1;  // 0: the start, 1: the end
};

}  // namespace Quelt::Creator
