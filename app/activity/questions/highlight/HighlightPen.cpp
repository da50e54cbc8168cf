/*
 * Turns pointer, finger and key input into marks on words, kept as flags that are shared with the
 * view. A press finds its word through the link under it; Begin remembers the flags as they were,
 * and Apply repaints the whole stroke from them. A finger over a list that can scroll first waits,
 * until holding, lifting or the direction of its drag decides between marking and scrolling.
 */
#include "app/activity/questions/highlight/HighlightPen.h"

#include "engine/input/Keyboard.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

int HighlightPen::At(const PointerEvent& event) const {
  if (!text) return -1;
  const std::optional<Vector2> point = event.PointOn(text->box());
  const std::string* link = point ? text->LinkAt(*point) : nullptr;
  const int word = link ? std::atoi(link->c_str()) : -1;
  // The link holds the word's place in the flags; a place outside them counts as no word.
  return word >= 0 && static_cast<size_t>(word) < on->size() ? word : -1;
}

ScrollView* HighlightPen::List() const {
  for (const Node* above = node().parent(); above; above = above->parent()) {
    auto* list = above->Get<ScrollView>();
    // A list without overflow does not count, so a finger above it marks at once.
    if (list && list->ActiveAndEnabled() && list->vertical && list->Overflow().y > 0) return list;
  }
  return nullptr;
}

// A stroke that begins on a marked word wipes marks away.
void HighlightPen::Begin(int word) {
  from_ = last_ = word;
  // A stroke that starts beside the words has no beginning, and OnDrag ignores it to its end.
  if (word < 0) return;
  before_ = *on;
  paint_ = !before_[static_cast<size_t>(word)];
  Apply();
}

void HighlightPen::Apply() {
  *on = before_;
  // Starting from the old flags gives words back when a stroke shrinks: from 2 to 6 and back to 4,
  // words 5 and 6 are again as they were.
  for (int i = std::min(from_, last_); i <= std::max(from_, last_); ++i) (*on)[static_cast<size_t>(i)] = paint_;
  Changed();
}

void HighlightPen::OnFrame() {
  if (finger_ != Finger::Waits) return Rest();
  if (Clock::RealTime() - since_ < HoldTime) return;
  // The finger is no longer undecided, so from here its drags mark instead of scrolling.
  finger_ = Finger::None;
  Begin(touched_);
}

void HighlightPen::OnPointerMove(PointerEvent& event) {
  if (from_ < 0 && event.kind != PointerEvent::Touch) Hover(At(event));
}

void HighlightPen::OnPointerExit(PointerEvent& event) {
  Control::OnPointerExit(event);
  Hover(-1);
}

void HighlightPen::OnPointerDown(PointerEvent& event) {
  Control::OnPointerDown(event);
  from_ = -1;
  if (event.button != PointerEvent::Left || !Usable() || Clock::RealTime() < restsUntil) return;
  touched_ = At(event);
  if (event.kind != PointerEvent::Touch || !List()) return Begin(touched_);
  finger_ = Finger::Waits;
  since_ = Clock::RealTime();
  Wake();
}

void HighlightPen::OnPointerUp(PointerEvent& event) {
  Control::OnPointerUp(event);
  if (std::exchange(finger_, Finger::None) == Finger::Waits) Begin(touched_);  // it only tapped
  from_ = -1;
}

void HighlightPen::OnDragReady(PointerEvent& event) {
  // The threshold is only needed while the direction is open; a stroke that has begun follows the
  // smallest movement.
  event.useThreshold = finger_ == Finger::Waits;
  if (ScrollView* list = List(); list && finger_ == Finger::Waits) list->OnDragReady(event);
}

void HighlightPen::OnDragBegin(PointerEvent& event) {
  if (finger_ != Finger::Waits) return;
  const Vector2 moved = event.position - event.pressPosition;
  ScrollView* list = List();
  // Only a drag that is more upright than sideways scrolls; an even diagonal marks.
  finger_ = list && std::abs(moved.y) > std::abs(moved.x) ? Finger::Scrolls : Finger::None;
  if (finger_ == Finger::Scrolls)
    list->OnDragBegin(event);
  else
    Begin(touched_);
}

void HighlightPen::OnDrag(PointerEvent& event) {
  if (finger_ == Finger::Scrolls) {
    if (ScrollView* list = List()) list->OnDrag(event);
    return;
  }
  if (from_ < 0) return;
  const int word = At(event);
  if (word < 0 || word == last_) return;
  last_ = word;
  Apply();
}

void HighlightPen::OnDragEnd(PointerEvent& event) {
  if (ScrollView* list = List()) list->OnDragEnd(event);
}

void HighlightPen::OnDragCancel(PointerEvent& event) {
  OnDragEnd(event);
  if (std::exchange(from_, -1) < 0) return;
  *on = before_;
  Changed();
}

void HighlightPen::OnKeys(bool& taken) {
  for (const auto& [key, by] : {std::pair{Key::Left, -1}, {Key::Right, 1}}) {
    if (!Usable() || !Keyboard::Struck(key)) continue;
    const int next = key_ + by;
    // From -1, Right leads to word 0 and Left nowhere. At either end the key is not taken and
    // stays free for others.
    if (next < 0 || static_cast<size_t>(next) >= on->size()) continue;
    Keyboard::Take(key);
    taken = true;
    Hover(key_ = next);
  }
}

void HighlightPen::OnSubmit() {
  if (!Usable() || key_ < 0) return;
  Begin(key_);
  // The stroke ends at once; otherwise hovering would stay off.
  from_ = -1;
}

void HighlightPen::OnDeselect() {
  Control::OnDeselect();
  if (std::exchange(key_, -1) >= 0) Hover(-1);
}

}  // namespace Quelt::Creator
