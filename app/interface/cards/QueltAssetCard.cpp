/*
 * Turns pointer events on a card into a press, a menu, a carry or a scroll of the list around it.
 * A left press starts a timer that matters for touch alone; a drag then settles on either
 * carrying_ or scrolling_, and its end clears that flag. OnFrame runs the hold timer and the hover
 * lift and rests when neither has work, so the handlers that give it work must wake it.
 */
#include "app/interface/cards/QueltAssetCard.h"

#include "app/interface/cards/QueltLoadQueue.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

ScrollView* QueltAssetCard::List() {
  if (!list_) list_ = Ref<ScrollView>(node().Above<ScrollView>());
  return list_.Get();
}

void QueltAssetCard::OnEnable() {
  // An asset without a picture, and not waiting for one, is marked as undressed, and its page is
  // told to dress it again.
  if (mode != Mode::Asset || hasPicture || dressedAs == "waiting") return;
  dressedAs.clear();
  if (page) page->Stale();
}

void QueltAssetCard::OnDisable() {
  // A disabled card may miss the end of a press or drag, so what it knows of the pointer is
  // dropped here.
  held_ = heldOpened_ = over_ = down_ = carrying_ = scrolling_ = false;
  pressedAt_ = -1;
  lift_ = 0;
  if (body) body->SetAnchoredPosition({0, 0});
  QueltLoadQueue::Forget(node().Get<Box>());
}

void QueltAssetCard::OnFrame() {
  float lifted = (over_ && !down_ && !carrying_) || held_ ? 1 : 0;
  if (lift_ != lifted) {
    // The lift moves by 12 a second, so going from 0 to 1 takes 1/12 second: five frames of 0.2 at
    // 60 frames a second.
    float step = 12 * Clock::RealDelta();
    lift_ += std::clamp(lifted - lift_, -step, step);
    if (body) body->SetAnchoredPosition({0, lift_ * 3 * (page ? page->scale : 1)});
  }
  bool waits = pressedAt_ >= 0 && !held_ && !carrying_ && !scrolling_ && Touching();
  if (!waits && lift_ == lifted) return Rest();
  if (!waits || Clock::RealTime() - pressedAt_ < HoldSeconds) return;
  held_ = true;
  Paint();
}

void QueltAssetCard::OnPointerEnter(PointerEvent&) {
  over_ = true;
  Wake();
  Paint();
}
void QueltAssetCard::OnPointerExit(PointerEvent&) {
  over_ = down_ = false;
  Wake();
  Paint();
}

void QueltAssetCard::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  held_ = heldOpened_ = false;
  down_ = true;
  pressedAt_ = Clock::RealTime();
  pressedWhere_ = event.position;
  pressedWith_ = event;
  Wake();
  Paint();
}

void QueltAssetCard::OnPointerUp(PointerEvent&) {
  down_ = false;
  pressedAt_ = -1;
  Wake();
  if (held_ && !carrying_ && !scrolling_) {
    held_ = false;
    // The click that follows this release must not count as a press too; OnPointerClick reads this
    // flag and clears it.
    heldOpened_ = true;
    if (page) page->Menu(*this, pressedWhere_);
  }
  Paint();
}

void QueltAssetCard::OnPointerClick(PointerEvent& event) {
  if (!page || carrying_ || scrolling_) return;
  if (event.button == PointerEvent::Right) return page->Menu(*this, event.position);
  if (event.button != PointerEvent::Left || event.dragging || std::exchange(heldOpened_, false)) return;
  page->Pressed(*this);
}

void QueltAssetCard::OnDragReady(PointerEvent& event) {
  if (List()) List()->OnDragReady(event);
}

void QueltAssetCard::OnDragBegin(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;  // an unsteady right click is still one for the menu
  Wake();
  if (page && page->CanCarry(*this) && (!IsTouch(event) || held_)) {
    held_ = false;
    carrying_ = true;
    page->BeginCarry(*this, event);
    return;
  }
  scrolling_ = true;
  held_ = false;
  pressedAt_ = -1;
  if (List()) List()->OnDragBegin(event);
}

void QueltAssetCard::OnDrag(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  if (carrying_) {
    if (page) page->Carry(*this, event);
    return;
  }
  if (pressedAt_ >= 0 && (event.position - pressedWhere_).Length() > Screen::Slip(HoldSlop)) pressedAt_ = -1;
  if (scrolling_ && List()) List()->OnDrag(event);
}

void QueltAssetCard::OnDragEnd(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  Wake();
  // The flag is cleared first, so Carrying() is already false when the page gets EndCarry.
  if (std::exchange(carrying_, false)) {
    if (page) page->EndCarry(*this, event);
    Paint();
  } else if (std::exchange(scrolling_, false) && List()) {
    List()->OnDragEnd(event);
  }
}

// Its page sees that it is no longer carried.
void QueltAssetCard::OnDragCancel(PointerEvent& event) {
  // With the flag down, OnDragEnd skips EndCarry and the page isn't asked to finish the carry,
  // while a scroll is still ended in its list.
  carrying_ = false;
  Paint();
  OnDragEnd(event);
}

}  // namespace Quelt::UI
