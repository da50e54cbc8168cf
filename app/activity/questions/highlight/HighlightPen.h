#pragma once
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"

class ScrollView;

namespace Quelt::Creator {

// Marks words of a label whose links carry their places. The mouse marks at once. A finger marks when it moves sideways
// or rests first; up and down it scrolls. The arrows go from word to word, Enter marks one.
class HighlightPen final : public Control,
                           public MoveHandler,
                           public DragReadyHandler,
                           public DragBeginHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler,
                           public KeysHandler,
                           public SubmitHandler {
 public:
  static constexpr double HoldTime = 0.35;  // seconds

  Ref<Label> text;
  std::shared_ptr<std::vector<bool>> on;  // one for each word, shared with the view
  Action<> Changed;
  Action<int> Hover;      // the word that is pointed at; -1: none
  double restsUntil = 0;  // real time

  void OnFrame() override;
  void OnPointerMove(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
  void OnKeys(bool& taken) override;
  void OnSubmit() override;
  void OnDeselect() override;

 private:
  enum class Finger : uint8_t { None, Waits, Scrolls };
  int At(const PointerEvent& event) const;
  void Begin(int word);
  void Apply();
  ScrollView* List() const;
  int from_ = -1, last_ = -1, touched_ = -1, key_ = -1;
  bool paint_ = false;
  std::vector<bool> before_;
  Finger finger_ = Finger::None;
  double since_ = 0;
};

}  // namespace Quelt::Creator
