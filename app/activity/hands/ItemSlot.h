#pragma once
#include "app/activity/items/ItemUnit.h"
#include "engine/interface/canvas/Events.h"

namespace Quelt::Creator {

// A place for items on the screen: the hand, a slot of the bag, or the bag as a whole. What lies there can be dragged
// to another one, or out into the room.
class ItemSlot final : public Component,
                       public DragBeginHandler,
                       public DragHandler,
                       public DragCancelHandler,
                       public DragEndHandler,
                       public DropHandler,
                       public ClickHandler {
 public:
  static constexpr int Hand = -1, WholeBag = std::numeric_limits<int>::max();
  static constexpr float Reach = 3;  // metres from the person's feet at which things are put down
  int index = WholeBag;
  Action<> pressed;

  struct Look {
    float size = 60;
    const ItemUnit* unit = nullptr;  // none: it is empty
    int count = 1;
    std::string key;  // on the keyboard
    bool marked = false;
  };
  static ItemSlot& Make(Node& parent, std::string name, int index, const Look& look);

  // Takes the item out, as the key, a click and the sheet's button do. False, and the person is told why, if it stays
  // where it is.
  static bool TakeOut(int slot);

  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent&) override { OnDisable(); }
  void OnDrop(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDisable() override;

 private:
  const ItemUnit* Unit() const;
  void PutDown(Vector2 pixel) const;
  static std::optional<Vector3> Floor(Vector2 pixel);
  Ref<Node> ghost_;
};

}  // namespace Quelt::Creator
