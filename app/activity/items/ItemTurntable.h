#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

class QueltModelStage;

namespace Quelt::Creator {

// Shows a kind of item in a box, from all around. It turns by itself until somebody turns it.
class ItemTurntable final : public Component, public DragBeginHandler, public DragHandler, public DragEndHandler {
 public:
  static ItemTurntable& Make(Node& frame, std::string type, int pixels);
  void OnCreate() override;
  void OnFrame() override;
  void OnDragBegin(PointerEvent&) override { dragging_ = true; }
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent&) override;

 private:
  void Load();
  std::string kind_;
  int pixels_ = 512;
  Live<Own<QueltModelStage>> stage_;
  float yaw_ = 30, drawn_ = -1000;
  bool dragging_ = false;
  double idleSince_ = -10;
};

}  // namespace Quelt::Creator
