#pragma once
#include "engine/interface/controls/Slider.h"

// Moves a content that is larger than its viewport: by dragging, with the wheel, by its bars, with the keys while it is
// selected, or by others, who may write the content's position whenever they like.
class ScrollView : public Component,
                   public DragReadyHandler,
                   public DragBeginHandler,
                   public DragHandler,
                   public DragEndHandler,
                   public StopHandler,
                   public ScrollHandler,
                   public KeysHandler,
                   public SizeHandler {
 public:
  enum class Movement : uint8_t { Clamped, Elastic };
  enum class Bars : uint8_t { Always, WhenNeeded, WhenNeededBeside };  // beside: the viewport makes room for them

  bool horizontal = false, vertical = true;
  Movement movement = Movement::Clamped;
  float sensitivity = 28;   // units a notch of the wheel
  bool glides = true;       // goes on when it is let go
  float slowing = 0.135f;   // what is left of its speed after a second
  float elasticity = 0.1f;  // seconds to spring back
  Vector2 velocity;         // units a second
  Event<Vector2> changed;   // its position

  Box* content() const { return content_.Get(); }
  Box* viewport() const { return viewport_ ? viewport_.Get() : node().Get<Box>(); }  // its own box, unless set
  void SetContent(Box* content);
  void SetViewport(Box* viewport);
  void SetVerticalBar(Scrollbar* bar, Bars shown = Bars::WhenNeededBeside, float spacing = 0);
  Scrollbar* verticalBar() const { return bar_.bar.Get(); }

  Vector2 position() const;  // each from 0 to 1: left to right, bottom to top
  void SetPosition(Vector2 position);
  void Stop() { velocity = {}; }
  Vector2 Overflow() const;                // by how much the content is larger
  void Show(Box& item, float margin = 0);  // scrolls as far as needed to see it
  void Settle();                           // after sizes have changed: bars, limits

  void OnEnable() override;
  void OnLateFrame() override;
  void OnResized() override { Settle(); }
  bool StopsFor(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override;
  void OnKeys(bool& taken) override;

 private:
  struct Bar {
    Ref<Scrollbar> bar;
    Bars shown = Bars::Always;
    float spacing = 0;
  };
  Rect ContentArea() const;                  // in the viewport
  Vector2 Beyond(Vector2 moved = {}) const;  // how far it would be past its limits
  void MoveBy(Vector2 units);
  void Watch(Box* box);
  void ShowBar();
  void OnVerticalBar(float value);

  Ref<Box> content_, viewport_;
  Bar bar_;
  Live<bool> dragging_, settling_;
  Live<Ref<PointerEvent>> by_;  // a second finger doesn't move it
  Live<Vector2> dragStart_, contentStart_, seen_, cornerBefore_;
};

// Tells a scroll view that its content or its viewport has another size.
class ScrollPart final : public Component, public SizeHandler {
 public:
  Ref<ScrollView> view;
  void OnResized() override {
    if (view) view->Settle();
  }
};
