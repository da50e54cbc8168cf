#pragma once
#include <functional>

#include "app/making/toolbox/QueltSpawnGhost.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Sprite.h"

class ScrollView;

// What one does with a tile of the toolbox. A click looks at what it offers. Dragged inside the dock it scrolls; once
// it has left the dock, the thing is seen in the space, and comes where it is let go.
class QueltSpawnDrag final : public Component,
                             public ClickHandler,
                             public DragReadyHandler,
                             public DragBeginHandler,
                             public DragHandler,
                             public DragEndHandler,
                             public DragCancelHandler {
 public:
  enum class Doing : int32_t { Nothing = 0, Scrolling = 1, Placing = 2 };
  struct Offer {
    const ToolBoxBTN* tile = nullptr;
    Own<Sprite> poster;
  };
  std::function<Offer()> offered;  // now: tiles are filled anew while the dock scrolls
  // Shows it large, with a button that places it. Without anybody to do so, a click places it at once.
  static inline PerRun<Action<const ToolBoxBTN&, const Own<Sprite>&>> Preview;
  static void Look(const ToolBoxBTN& tile, const Own<Sprite>& poster);
  Doing doing() const { return doing_; }

  void OnPointerClick(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
  void OnDisable() override { Drop(); }

 private:
  static void OpenMenu(const Offer& offer, Vector2 at);
  bool InDock(const PointerEvent& event) const;
  ScrollView* List() const;
  void Take();
  void Drop();
  Doing doing_ = Doing::Nothing;
  std::optional<ToolBoxBTN> taken_;
  Ref<QueltSpawnGhost> ghost_;
};
