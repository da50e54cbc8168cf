#pragma once
#include "app/activity/dialogues/studio/DialogueCardLook.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

class DialogueMap;

// A way out of a step: pulled to another one it leads there. A click offers the steps to which it can lead.
class DialoguePort final : public Component,
                           public ClickHandler,
                           public SubmitHandler,
                           public DragReadyHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler {
 public:
  Ref<DialogueMap> map;
  std::string step, port;
  Ref<Image> dot;
  static DialoguePort& Build(Node& card, DialogueMap& map, std::string step, std::string port);
  void Show(bool open, float height);  // 0: it can't be pulled
  void OnPointerClick(PointerEvent& event) override;
  void OnSubmit() override;
  void OnDragReady(PointerEvent&) override {}
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
};

// A step on the map. When it changes, its words change in place: a click that is under way still reaches it.
class DialogueMapCard final : public Component,
                              public ClickHandler,
                              public SubmitHandler,
                              public DragReadyHandler,
                              public DragHandler,
                              public DragEndHandler,
                              public DragCancelHandler {
 public:
  Ref<DialogueMap> map;
  std::string step;
  static DialogueMapCard& Build(Node& board, DialogueMap& map, std::string step);
  void Show(const DialogueCardLook& look);
  const DialogueCardLook& look() const { return *look_; }

  void OnPointerClick(PointerEvent& event) override;
  void OnSubmit() override;
  void OnDragReady(PointerEvent&) override {}
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;

 private:
  void Fill();
  void ShowPorts();
  Live<DialogueCardLook> look_;
  Ref<Box> content_;
  std::map<std::string, Ref<DialoguePort>> ports_;
};

}  // namespace Quelt::Creator
