/*
 * Turns presses, drags and keys along a track into a value, and shows the value through the
 * anchors of a handle and a fill. TrackControl finds the place of the pointer on the track and
 * passes it as a share to MoveTo. SetValue raises the event only if the fitted value differs,
 * SetQuietly doesn't raise it. A slider touched inside a list that scrolls across it holds the
 * press back in finger_ until the finger's direction, or its release, tells whom it was for.
 */
#include "engine/interface/controls/Slider.h"

#include "engine/input/Keyboard.h"
#include "engine/interface/controls/FineStart.h"
#include "engine/interface/controls/ScrollView.h"

void TrackControl::SetAlong(Along along) {
  along_ = along;
  Show();
}

void TrackControl::SetHandle(Box* handle) {
  handle_ = handle;
  Show();
}

void TrackControl::OnEnable() {
  Control::OnEnable();
  Show();
}

Box* TrackControl::Track() const {
  Node* parent = handle_ ? handle_->node().parent() : nullptr;
  return parent ? parent->Get<Box>() : nullptr;
}

std::optional<float> TrackControl::PointedAt(const PointerEvent& event) const {
  Box* track = Track();
  auto point = track ? event.PointOn(*track) : std::nullopt;
  if (!point) return std::nullopt;
  int axis = AxisOf(along_);
  Vector2 low{track->rect().x, track->rect().y};
  float at = (*point)[axis] - low[axis];
  // Measured from the end where the values begin: 50 from the low edge of a backwards track of 200
  // is 150.
  return Backwards(along_) ? track->size()[axis] - at : at;
}

// A press on the handle takes it where it is; one beside it brings it there.
void TrackControl::OnPointerDown(PointerEvent& event) {
  Control::OnPointerDown(event);
  if (event.button != PointerEvent::Left || !Usable()) return;
  auto at = PointedAt(event);
  if (!at) return;
  grab_ = 0;
  auto held = handle_ ? event.PointOn(*handle_) : std::nullopt;
  if (held && handle_->rect().Contains(*held)) {
    float beside = (*held - handle_->rect().center())[AxisOf(along_)];
    // How far from the middle of the handle it was taken, counted the way the values grow. OnDrag
    // subtracts it, so the handle doesn't jump under the pointer.
    grab_ = Backwards(along_) ? -beside : beside;
    return;
  }
  float length = Track()->size()[AxisOf(along_)];
  // With a FineStart on the node, half the track is an eighth of the range; without one the share
  // stays as it is.
  if (length > 0) MoveTo(FineStart::OfRange(node(), *at / length));
}

void TrackControl::OnDrag(PointerEvent& event) {
  if (event.button != PointerEvent::Left || !Usable()) return;
  auto at = PointedAt(event);
  float length = at ? Track()->size()[AxisOf(along_)] : 0;
  if (length > 0) MoveTo(FineStart::OfRange(node(), (*at - *grab_) / length));
}

// ---- sliders

Box* Slider::Track() const {
  // A slider without a handle uses the parent of its fill as the track.
  if (handle()) return TrackControl::Track();
  Node* parent = fill_ ? fill_->node().parent() : nullptr;
  return parent ? parent->Get<Box>() : nullptr;
}

float Slider::Fit(float value) const {
  // A value that is no number keeps the old one, and the upper limit is never taken below min_,
  // which std::clamp requires.
  if (std::isnan(value)) return value_;
  value = std::clamp(value, min_, std::max(min_, max_));
  return whole_ ? std::round(value) : value;
}

void Slider::SetQuietly(float value) {
  value_ = Fit(value);
  Show();
}

void Slider::SetValue(float value) {
  if (Fit(value) == value_) return;
  SetQuietly(value);
  changed(value_);
}

void Slider::LetGoAt(float value) {
  SetValue(value);
  auto event = Make<PointerEvent>();
  // Sends what ends a press, so that handlers on this node that wait for the release also hear of
  // a value set by key.
  Events::Send<UpHandler>(&node(), &UpHandler::OnPointerUp, *event);
}

void Slider::SetRange(float min, float max, bool whole) {
  min_ = min;
  max_ = max;
  whole_ = whole;
  SetValue(value_);
  // The value may have stayed the same while its share of the new range hasn't, and then SetValue
  // draws nothing.
  Show();
}

void Slider::SetFill(Box* fill) {
  fill_ = fill;
  Show();
}

void Slider::Show() {
  int axis = AxisOf(along());
  float at = FineStart::OnTrack(node(), share());
  if (Backwards(along())) at = 1 - at;
  if (fill_) {
    Vector2 low = fill_->anchorMin(), high = fill_->anchorMax();
    low[axis] = Backwards(along()) ? at : 0;
    high[axis] = Backwards(along()) ? 1 : at;
    fill_->SetAnchors(low, high);
  }
  if (Box* box = handle()) {
    Vector2 low = box->anchorMin(), high = box->anchorMax();
    low[axis] = high[axis] = at;
    box->SetAnchors(low, high);
  }
}

void Slider::OnKeys(bool& taken) {
  // Indexed by along(), so the columns have to keep the order of that enum: in the third, Down is
  // less and Up is more.
  constexpr Key Less[] = {Key::Left, Key::Right, Key::Down, Key::Up},
                More[] = {Key::Right, Key::Left, Key::Up, Key::Down};
  auto way = static_cast<size_t>(along());
  float step = whole_ ? 1 : (max_ - min_) / 20;
  for (auto [key, by] : {std::pair{Less[way], -step},
                         {More[way], step},
                         {Key::PageDown, -4 * step},
                         {Key::PageUp, 4 * step},
                         {Key::Home, min_ - max_},
                         {Key::End, max_ - min_}}) {
    // Asked anew for each key, since a listener of the change before may have switched the slider
    // off.
    if (!Usable() || !Keyboard::Struck(key)) continue;
    // Steps are even on the track, not in value: with a FineStart and a range from 0 to 1, a step
    // up from 0.125 goes from 0.5 to 0.55 on the track and gives about 0.166. Whole values step by
    // themselves.
    const float along = Clamp01(FineStart::OnTrack(node(), share()) + by / (max_ - min_));
    LetGoAt(whole_ ? value_ + by : Lerp(min_, max_, FineStart::OfRange(node(), along)));
    Keyboard::Take(key);
    taken = true;
  }
}

// ---- fingers, which may be about to scroll

ScrollView* Slider::ListAcross() const {
  int across = 1 - AxisOf(along());
  for (const Node* above = node().parent(); above; above = above->parent()) {
    auto* list = above->Get<ScrollView>();
    // Only a list that really has something to scroll across the slider counts; for others the
    // slider needn't wait.
    if (list && list->ActiveAndEnabled() && (across ? list->vertical : list->horizontal) &&
        list->Overflow()[across] > 0)
      return list;
  }
  return nullptr;
}

void Slider::OnPointerDown(PointerEvent& event) {
  before_ = value_;
  list_ = Ref<ScrollView>(event.kind == PointerEvent::Touch ? ListAcross() : nullptr);
  // While it waits the value isn't touched, so a swipe that begins on a slider scrolls without
  // changing it.
  finger_ = *list_ ? Finger::Waits : Finger::None;
  *list_ ? Control::OnPointerDown(event) : TrackControl::OnPointerDown(event);
}

void Slider::OnPointerUp(PointerEvent& event) {
  // The finger never dragged, so the press that was held back is made up for here, before the
  // release.
  if (std::exchange(*finger_, Finger::None) == Finger::Waits) TrackControl::OnPointerDown(event);  // it only tapped
  TrackControl::OnPointerUp(event);
}

void Slider::OnDragReady(PointerEvent& event) {
  TrackControl::OnDragReady(event);
  if (!*list_) return;
  // Without a threshold the drag could begin before the finger has gone far enough to show its
  // direction.
  event.useThreshold = true;
  (*list_)->OnDragReady(event);
}

void Slider::OnDragBegin(PointerEvent& event) {
  if (*finger_ != Finger::Waits) return;
  Vector2 moved = event.position - event.pressPosition;
  int axis = AxisOf(along());
  // On a horizontal slider a move of 4 across and 9 up scrolls the list; a tie goes to the slider,
  // which then gets its late press.
  finger_ = *list_ && std::abs(moved[1 - axis]) > std::abs(moved[axis]) ? Finger::Scrolls : Finger::None;
  if (*finger_ == Finger::Scrolls)
    (*list_)->OnDragBegin(event);
  else
    TrackControl::OnPointerDown(event);
}

void Slider::OnDrag(PointerEvent& event) {
  if (*finger_ != Finger::Scrolls) return TrackControl::OnDrag(event);
  if (*list_) (*list_)->OnDrag(event);
}

void Slider::OnDragEnd(PointerEvent& event) {
  // Told in either case, as the list lets go only for the event that holds it.
  if (*list_) (*list_)->OnDragEnd(event);
}

void Slider::OnDragCancel(PointerEvent& event) {
  OnDragEnd(event);
  // Back to the value before the press, unless the finger scrolled and left the value alone.
  if (*finger_ != Finger::Scrolls) SetValue(*before_);
}

// ---- scrollbars

float Scrollbar::HandleShare() const {
  Box* track = Track();
  float length = track ? track->size()[AxisOf(along())] : 0;
  // A size of 0.02 on a track of 200 with a shortest handle of 20 becomes 0.1.
  return std::clamp(std::max(size_, length > 0 ? shortest / length : 0), 0.0f, 1.0f);
}

void Scrollbar::MoveTo(float share) {
  float rest = 1 - HandleShare();
  // The share is where the middle of the handle should be. A handle of 0.2 has its middle between
  // 0.1 and 0.9, which become 0 and 1. One that fills the track can't move, and nothing is divided
  // by zero.
  if (rest > 0.0001f) SetValue((share - HandleShare() / 2) / rest);
}

void Scrollbar::SetQuietly(float value) {
  value_ = std::isnan(value) ? 0 : Clamp01(value);
  Show();
}

void Scrollbar::SetValue(float value) {
  float before = value_;
  SetQuietly(value);
  if (value_ != before) changed(value_);
}

void Scrollbar::SetSize(float size) {
  size_ = std::isnan(size) ? 1 : Clamp01(size);
  Show();
}

void Scrollbar::Show() {
  Box* box = handle();
  if (!box) return;
  int axis = AxisOf(along());
  // The handle travels only what it leaves free: at a length of 0.25 and value 1 it stands from
  // 0.75 to 1, or backwards from 0 to 0.25.
  float length = HandleShare(), from = (Backwards(along()) ? 1 - value_ : value_) * (1 - length);
  Vector2 low = box->anchorMin(), high = box->anchorMax();
  low[axis] = from;
  high[axis] = from + length;
  box->SetAnchors(low, high);
}
