#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/HitTester.h"

// One pointer's event, passed to components that inherit the handlers below. It lives as long as its pointer, so a
// handler may pass it on to another object's handlers, or keep a Ref to it.
class PointerEvent final : public Object {
 public:
  enum Kind : uint8_t { Mouse, Touch, Tracked };
  enum Button : uint8_t { Left, Right, Middle };
  Kind kind = Mouse;
  Button button = Left;
  int id = -1;  // fingers from 0 up; mouse buttons -1, -2, -3

  Vector2 position, pressPosition, delta;  // pixels from the bottom left
  Vector2 scroll;                          // notches of the wheel
  Hit hit, pressHit;                       // what is under it now, and what was when it was pressed
  Ref<Node> pressed, dragged;              // those who took the press, and the drag
  Ref<Node> clickable;                     // who gets the click, if nothing comes between
  bool dragging = false;
  bool useThreshold = true;  // the first few pixels are no drag yet; a handler of the ready drag may refuse that
  int clicks = 0;            // in quick succession on one object
  double pressedAt = 0;      // real time
  float slip = 10;           // pixels by which it moves by itself while it is pressed

  std::optional<Ray> ray;  // of a hand; its position is where the main camera sees it end

  Node* over() const { return hit.node.Get(); }
  // The point on the plane of a box, in units of that box.
  std::optional<Vector2> PointOn(const Box& box) const {
    return ray ? box.PointAt(*ray) : box.PointAt(position, pressed || dragged ? pressView() : view());
  }
  const View* view() const { return hit.view(); }
  const View* pressView() const { return pressHit.view(); }

  // The nodes it is over, from the innermost up.
  std::vector<Ref<Node>> entered;
};

// One interface for each event. A press, click, drag, drop or turn of the wheel goes to the nearest node, from
// the one hit upwards, that handles it; enter and exit to each node that the pointer comes over or leaves, the
// node's children counting as the node. All components of that node hear it.
struct EnterHandler {
  virtual void OnPointerEnter(PointerEvent& event) = 0;
};
struct ExitHandler {
  virtual void OnPointerExit(PointerEvent& event) = 0;
};
struct MoveHandler {
  virtual void OnPointerMove(PointerEvent& event) = 0;
};
struct DownHandler {
  virtual void OnPointerDown(PointerEvent& event) = 0;
};
struct UpHandler {
  virtual void OnPointerUp(PointerEvent& event) = 0;
};  // also when the press came to nothing
struct ClickHandler {
  virtual void OnPointerClick(PointerEvent& event) = 0;
};
struct DragReadyHandler {
  virtual void OnDragReady(PointerEvent& event) = 0;
};  // pressed, and may be dragged
struct DragBeginHandler {
  virtual void OnDragBegin(PointerEvent& event) = 0;
};
struct DragHandler {
  virtual void OnDrag(PointerEvent& event) = 0;
};  // needed to take a drag at all
struct DragEndHandler {
  virtual void OnDragEnd(PointerEvent& event) = 0;
};
// In place of its end: Escape was struck, and all is to be as it was before. Whoever doesn't handle it goes on.
struct DragCancelHandler {
  virtual void OnDragCancel(PointerEvent& event) = 0;
};
// A press on something that moves only stops it: nothing else hears of it, but it may be dragged.
struct StopHandler {
  virtual bool StopsFor(PointerEvent& event) = 0;
};
struct DropHandler {
  virtual void OnDrop(PointerEvent& event) = 0;
};  // something was let go over it
struct ScrollHandler {
  virtual void OnPointerScroll(PointerEvent& event) = 0;
};
struct SelectHandler {
  virtual void OnSelect() = 0;
};
struct DeselectHandler {
  virtual void OnDeselect() = 0;
};
struct SubmitHandler {
  virtual void OnSubmit() = 0;
};  // Enter or Space was struck while it was selected
// Each frame while selected. Whoever takes the keys for itself says so.
struct KeysHandler {
  virtual void OnKeys(bool& taken) = 0;
};

namespace Events {

template <class Handler>
bool Handles(Node& node) {
  for (const Own<Component>& component : node.components()) {
    if (component->ActiveAndEnabled() && As<Handler>(*component)) return true;
  }
  return false;
}

// The nearest node that handles it, from this one upwards.
template <class Handler>
Node* Find(Node* node) {
  while (node && !Handles<Handler>(*node)) node = node->parent();
  return node;
}

// Calls it on all components of the node that handle it; answers whether any did.
template <class Handler, class Method, class... Args>
bool Send(Node* node, Method method, Args&&... args) {
  bool heard = false;
  if (!node) return false;
  Own<Node> keep(node);
  for (size_t i = 0; i < node->components().size(); ++i) {
    Own<Component> component = node->components()[i];
    Handler* handler = component->ActiveAndEnabled() ? As<Handler>(*component) : nullptr;
    if (!handler) continue;
    heard = true;
    try {
      (handler->*method)(args...);
    } catch (...) {
      LogEscaped(component->type().Name().c_str(), std::current_exception());
    }
  }
  return heard;
}

}  // namespace Events
