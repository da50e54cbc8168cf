#pragma once
#include "app/interface/cards/QueltCardFactory.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

class QueltAssetCard;

// What the page of a user's own files does for its cards.
class QueltAssetPage : public Component {
 public:
  float scale = 1;
  virtual void Paint(QueltAssetCard& card) = 0;  // hovered, pressed, held, carried
  virtual void Menu(QueltAssetCard& card, Vector2 screenPoint) = 0;
  virtual void Pressed(QueltAssetCard& card) = 0;
  virtual bool CanCarry(QueltAssetCard& card) = 0;
  virtual void BeginCarry(QueltAssetCard& card, PointerEvent& event) = 0;
  virtual void Carry(QueltAssetCard& card, PointerEvent& event) = 0;
  virtual void EndCarry(QueltAssetCard& card, PointerEvent& event) = 0;
  virtual void Stale() = 0;  // some card has to be dressed again
};

// A place where a carried card can be let go. The page lights it up and decides.
class QueltAssetDrop final : public Component {
 public:
  bool root = false, typeFolder = false, makeNew = false, marked = false;
  int32_t kind = 0;
  std::string path;
  Ref<Image> plate, edge;
  Color restPlate, restEdge;
};

// A card of a user's own file or folder. With a mouse it can be carried at once; a finger holds it first, for its
// menu or to carry it, and otherwise scrolls the list.
class QueltAssetCard final : public Component,
                             public QueltCardParts,
                             public EnterHandler,
                             public ExitHandler,
                             public DownHandler,
                             public UpHandler,
                             public ClickHandler,
                             public DragReadyHandler,
                             public DragBeginHandler,
                             public DragHandler,
                             public DragEndHandler,
                             public DragCancelHandler {
 public:
  static constexpr float HoldSeconds = 0.45f, HoldSlop = 14;  // slop in pixels
  enum class Mode : int32_t { Asset, Folder, TypeFolder, Upload };

  Ref<QueltAssetPage> page;
  Mode mode = Mode::Asset;
  Own<Object> item, upload;
  std::string path, dressedAs;  // "waiting" while its picture is awaited
  int32_t kind = 0;
  bool hasPicture = false;
  Ref<Image> addMark;
  Ref<QueltAssetDrop> drop;

  bool Carrying() const { return carrying_; }
  bool Over() const { return over_; }
  bool Down() const { return down_; }
  bool Held() const { return held_; }
  bool Touching() const { return pressedWith_ && IsTouch(*pressedWith_); }
  static bool IsTouch(const PointerEvent& event) { return event.kind == PointerEvent::Touch; }
  ScrollView* List();

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;

 private:
  void Paint() {
    if (page) page->Paint(*this);
  }
  bool over_ = false, down_ = false, carrying_ = false, scrolling_ = false;
  bool held_ = false, heldOpened_ = false;  // opened: the click that follows is no click
  double pressedAt_ = -1;
  Vector2 pressedWhere_;
  Ref<PointerEvent> pressedWith_;
  float lift_ = 0;
  Ref<ScrollView> list_;
};

}  // namespace Quelt::UI
