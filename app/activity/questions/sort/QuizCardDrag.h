#pragma once
#include <functional>

#include "engine/interface/canvas/Events.h"

namespace Quelt::Creator {

// Lets a widget be carried as a card. It stays where it is; what moves is a picture of the card.
class QuizCardDrag final : public Component,
                           public DragReadyHandler,
                           public DragBeginHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler {
 public:
  std::function<std::string()> words, picture;  // on the card: its picture, if it has no words

  void OnDragReady(PointerEvent& event) override { event.useThreshold = true; }
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent&) override { Drop(); }
  void OnDragCancel(PointerEvent&) override { Drop(); }
  void OnDisable() override { Drop(); }
  void OnFrame() override;

 private:
  void Drop();
  Ref<Box> card_;
  Ref<PointerEvent> by_;
};

// Takes cards that are let go over it, and lights up under them.
class QuizDropZone final : public Component, public EnterHandler, public ExitHandler, public DropHandler {
 public:
  static QuizDropZone& On(Box& card, Action<> dropped);
  static bool Carrying(const PointerEvent& event);
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnDrop(PointerEvent& event) override;

 private:
  Action<> dropped_;
};

}  // namespace Quelt::Creator
