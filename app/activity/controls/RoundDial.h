#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// A dial that one turns. Its travel of 270 degrees goes from the lower left over the top to the lower right.
class RoundDial final : public Component,
                        public DownHandler,
                        public DragReadyHandler,
                        public DragHandler,
                        public DragCancelHandler {
 public:
  static constexpr float Sweep = 270;
  static RoundDial& Build(Node& holder, float share, const std::string& from, const std::string& to);
  Event<float> changed;  // by hand: the share of its travel
  float share() const { return share_; }
  void SetQuietly(float share);
  void SetWords(const std::string& words);

  void OnPointerDown(PointerEvent& event) override {
    before_ = share_;
    Turn(event);
  }
  void OnDragReady(PointerEvent& event) override { event.useThreshold = false; }
  void OnDrag(PointerEvent& event) override { Turn(event); }
  void OnDragCancel(PointerEvent&) override {
    SetQuietly(before_);
    changed(share_);
  }

 private:
  void Turn(const PointerEvent& event);
  Ref<Label> words_;
  Ref<Box> turner_;
  Ref<Image> fill_;
  float share_ = 0, before_ = 0;  // the press
};

}  // namespace Quelt::Creator
