/*
 * Moves a content box behind a viewport and keeps it within its limits. The place is read from the
 * content itself through ContentArea, so others may move it, and OnLateFrame notices by comparing
 * with seen_. Wheel, keys, drags and Show work out a move, ask Beyond how far it would overshoot
 * and pass the rest to MoveBy. During a drag OnLateFrame measures the speed, afterwards it spends
 * it on gliding or springs back. Settle follows changes of size. A list that shows all of its
 * content leaves drags to the list around it.
 */
#include "engine/interface/controls/ScrollView.h"

#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"

namespace {

bool ShowsAll(const ScrollView& list) {
  const Vector2 over = list.Overflow();
  return !(list.horizontal && over.x > 0) && !(list.vertical && over.y > 0);
}

// None, if this one lies open over it.
ScrollView* ListAround(const ScrollView& list) {
  const auto* own = list.node().Get<Canvas>();
  return list.node().parent() && !(own && own->hasOwnOrder()) ? list.node().parent()->Above<ScrollView>() : nullptr;
}

}  // namespace

void ScrollView::Watch(Box* box) {
  // A box on the scroll view's own node needs no helper: there OnResized is called on the view
  // itself.
  if (box && box->node().Get<ScrollView>() != this) box->node().Need<ScrollPart>().view = this;
}

void ScrollView::SetContent(Box* content) {
  content_ = content;
  Watch(content);
  Settle();
}

void ScrollView::SetViewport(Box* viewport) {
  viewport_ = viewport;
  Watch(viewport);
  Settle();
}

void ScrollView::SetVerticalBar(Scrollbar* bar, Bars shown, float spacing) {
  // The old bar is let go before it is replaced, or it would go on moving this content.
  if (bar_.bar) bar_.bar->changed.Stop(this, &ScrollView::OnVerticalBar);
  bar_ = {bar, shown, spacing};
  if (bar) bar->changed.Listen(this, &ScrollView::OnVerticalBar);
  Settle();
}

void ScrollView::OnVerticalBar(float value) { SetPosition({position().x, value}); }

// ---- where it is

Rect ScrollView::ContentArea() const {
  Box &content = *content_, &viewport = *this->viewport();
  Rect own = content.rect();
  // The usual case, an unrotated direct child, needs only its own position and scale and is spared
  // the inverse of a matrix.
  if (content.node().parent() == &viewport.node() && content.node().localRotation() == Quaternion()) {
    Vector3 at = content.node().localPosition(), scale = content.node().localScale();
    return {at.x + own.x * scale.x, at.y + own.y * scale.y, own.width * scale.x, own.height * scale.y};
  }
  Matrix4 toViewport = viewport.node().world().Inverse() * content.node().world();
  Vector3 low = toViewport.Point({own.x, own.y, 0}), high = toViewport.Point({own.right(), own.top(), 0});
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

Vector2 ScrollView::Overflow() const {
  if (!content_ || !viewport()) return {};
  Vector2 over = ContentArea().size() - viewport()->size();
  return {std::max(over.x, 0.0f), std::max(over.y, 0.0f)};
}

Vector2 ScrollView::position() const {
  if (!content_ || !viewport()) return {};
  Rect area = ContentArea(), view = viewport()->rect();
  // Content 300 high in a view of 100 has 200 over; with 50 of it hidden below, the position is
  // 0.25. With next to nothing over there is no dividing: it is 1 if something is still hidden on
  // the low side, else 0.
  auto share = [](float hidden, float over) { return over > 0.01f ? hidden / over : hidden > 0.01f ? 1.0f : 0.0f; };
  return {share(view.x - area.x, area.width - view.width), share(view.y - area.y, area.height - view.height)};
}

void ScrollView::SetPosition(Vector2 position) {
  if (!content_ || !viewport()) return;
  Rect area = ContentArea(), view = viewport()->rect();
  Vector2 over = Overflow(), move;
  // The reverse of position(). An axis that is switched off or has nothing over stays put, and a
  // position outside 0 to 1 isn't clamped.
  if (horizontal && over.x > 0) move.x = view.x - position.x * over.x - area.x;
  if (vertical && over.y > 0) move.y = view.y - position.y * over.y - area.y;
  MoveBy(move);
}

void ScrollView::MoveBy(Vector2 units) {
  if (units == Vector2{}) return;
  // Given in the viewport; the content may be scaled or lie deeper.
  Node& node = content_->node();
  if (node.parent() == &viewport()->node()) {
    content_->SetAnchoredPosition(content_->anchoredPosition() + units);
  } else {
    node.SetPosition(node.position() + viewport()->node().world().Direction({units.x, units.y, 0}));
  }
  ShowBar();
}

// Content that is smaller than the viewport rests at its top left.
Vector2 ScrollView::Beyond(Vector2 moved) const {
  // The result is signed so that taking it away from a move gives the allowed move. With a view
  // from 0 to 100 and taller content whose top would come to 90, beyond.y is -10, and the content
  // has to go up by 10. Zero means it is within its limits.
  Rect area = ContentArea(), view = viewport()->rect();
  area.x += moved.x;
  area.y += moved.y;
  Vector2 beyond;
  if (horizontal) {
    if (area.x > view.x || area.width <= view.width) {
      beyond.x = area.x - view.x;
    } else if (area.right() < view.right()) {
      beyond.x = area.right() - view.right();
    }
  }
  if (vertical) {
    if (area.top() < view.top() || area.height <= view.height) {
      beyond.y = area.top() - view.top();
    } else if (area.y > view.y) {
      beyond.y = area.y - view.y;
    }
  }
  return beyond;
}

void ScrollView::Show(Box& item, float margin) {
  if (!content_ || !viewport()) return;
  Matrix4 toViewport = viewport()->node().world().Inverse() * item.node().world();
  Rect own = item.rect(), view = viewport()->rect();
  Vector3 low = toViewport.Point({own.x, own.y, 0}), high = toViewport.Point({own.right(), own.top(), 0});
  Vector2 move;
  if (vertical) {
    if (low.y - margin < view.y) move.y = view.y - low.y + margin;
    // Checked last and against the move so far, so the top wins for an item taller than the view;
    // in the same way the left edge wins across. An item from 80 to 130 in a view from 0 to 100
    // moves by -30.
    if (high.y + move.y + margin > view.top()) move.y = view.top() - high.y - margin;
  }
  if (horizontal) {
    if (high.x + margin > view.right()) move.x = view.right() - high.x - margin;
    if (low.x + move.x - margin < view.x) move.x = view.x - low.x + margin;
  }
  // A glide still under way would carry the item out of view again.
  Stop();
  MoveBy(move - Beyond(move));
}

// ---- bars

void ScrollView::Settle() {
  // Switching the bar or narrowing the viewport below can resize a watched box, which calls Settle
  // again; settling_ ends that circle.
  if (!content_ || !viewport() || *settling_) return;
  settling_ = true;
  if (bar_.bar && bar_.shown != Bars::Always) {
    const bool needed = Overflow().y > 0.01f;
    bar_.bar->node().SetActive(needed);
    if (bar_.shown == Bars::WhenNeededBeside && viewport_) {
      // A bar 12 wide with a spacing of 4 pulls the right edge of the viewport in by 16. Only a
      // viewport that was set is narrowed, never the view's own box.
      const float room = needed ? bar_.bar->node().Need<Box>().size().x + bar_.spacing : 0;
      viewport_->SetOffsetMax({-room, viewport_->offsetMax().y});
    }
  }
  // Not during a drag, where the content belongs to the finger; OnDrag keeps the limits then.
  if (movement == Movement::Clamped && !*dragging_) MoveBy(-Beyond());
  ShowBar();
  settling_ = false;
}

void ScrollView::ShowBar() {
  Scrollbar* bar = bar_.bar.Get();
  if (!bar) return;
  const float seen = viewport()->size().y;
  // A view of 100 with 300 over gives a handle of a quarter.
  bar->SetSize(seen / std::max(seen + Overflow().y, 0.01f));
  // Quietly, or the bar would answer with OnVerticalBar and set the position it has just been
  // told.
  bar->SetQuietly(position().y);
}

void ScrollView::OnEnable() {
  Settle();
  // Where it starts counts as seen, so enabling alone raises no change.
  seen_ = position();
}

// ---- motion

void ScrollView::OnLateFrame() {
  if (!content_ || !viewport()) return;
  float seconds = Clock::RealDelta();
  Rect area = ContentArea();
  // Kept up in each frame, also between drags, so that the first frame of a drag measures only its
  // own way.
  Vector2 corner{area.x, area.y}, before = std::exchange(*cornerBefore_, corner);
  if (*dragging_ && seconds > 0) {
    // Its speed when it is let go; a finger that rests first leaves none.
    velocity = Lerp(velocity, (corner - before) / seconds, std::min(seconds * 10, 1.0f));
  } else if (seconds > 0) {
    Vector2 beyond = Beyond(), move;
    for (int axis = 0; axis < 2; ++axis) {
      if (movement == Movement::Elastic && std::abs(beyond[axis]) > 0.01f) {
        // The same at any frame rate: after `elasticity` seconds about 5% of the overshoot is
        // left, and the last half unit is taken in one go.
        float rest = std::exp(-seconds / std::max(elasticity, 0.001f) * 3);
        float back = std::abs(beyond[axis]) < 0.5f ? beyond[axis] : beyond[axis] * (1 - rest);
        move[axis] = -back;
        velocity[axis] = 0;
      } else if (velocity[axis] != 0) {
        // Also free of the frame rate: with 0.135, a speed of 1000 is 135 after a second, in
        // however many frames.
        velocity[axis] = glides ? velocity[axis] * std::pow(slowing, seconds) : 0;
        if (std::abs(velocity[axis]) < 1) velocity[axis] = 0;
        move[axis] = velocity[axis] * seconds;
      }
    }
    if (move != Vector2{}) {
      if (movement == Movement::Clamped) {
        Vector2 over = Beyond(move);
        move = move - over;
        // At its end the glide is over on that axis, while the other goes on.
        if (over.x != 0) velocity.x = 0;
        if (over.y != 0) velocity.y = 0;
      }
      MoveBy(move);
    }
  }
  Vector2 now = position();
  // Catches moves from any source, and raises the event at most once a frame.
  if (now == *seen_) return;
  seen_ = now;
  ShowBar();  // others may have moved the content
  changed(now);
}

bool ScrollView::StopsFor(PointerEvent& event) {
  constexpr float Fast = 100;  // units a second: nobody reads what goes by
  if (event.button != PointerEvent::Left || velocity.Length() < Fast) return false;
  Stop();
  return true;
}

// Where all of it is in view, a drag moves the list around it.
void ScrollView::OnDragReady(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  Stop();
  if (ScrollView* around = ShowsAll(*this) ? ListAround(*this) : nullptr) around->OnDragReady(event);
}

void ScrollView::OnDragBegin(PointerEvent& event) {
  if (event.button != PointerEvent::Left || !ActiveAndEnabled() || !content_ || !viewport()) return;
  if (ScrollView* around = ShowsAll(*this) ? ListAround(*this) : nullptr) return around->OnDragBegin(event);
  auto point = event.PointOn(*viewport());
  // The finger that drags keeps the list. Another takes over only once the first event is gone or
  // no longer dragging, so a missed end doesn't lock it.
  const bool isHeld = *dragging_ && *by_ && !(*by_ == &event) && (*by_)->dragging;
  if (!point || isHeld) return;
  dragging_ = true;
  by_ = Ref(event);
  dragStart_ = *point;
  Rect area = ContentArea();
  contentStart_ = Vector2{area.x, area.y};
}

void ScrollView::OnDrag(PointerEvent& event) {
  if (!*dragging_) {
    if (ScrollView* around = ListAround(*this)) around->OnDrag(event);
    return;
  }
  if (!content_ || !viewport() || !(*by_ == &event)) return;
  auto point = event.PointOn(*viewport());
  if (!point) return;
  Rect area = ContentArea();
  // Reckoned from where the drag began and not from the last step, so a finger that went past the
  // end has to come back the same way before the content follows.
  Vector2 move = *contentStart_ + *point - *dragStart_ - Vector2{area.x, area.y};
  if (!horizontal) move.x = 0;
  if (!vertical) move.y = 0;
  Vector2 beyond = Beyond(move);
  if (movement == Movement::Clamped) {
    move = move - beyond;
  } else {
    // The further it is pulled past its end, the less it gives.
    Vector2 view = viewport()->size();
    for (int axis = 0; axis < 2; ++axis) {
      float far = std::abs(beyond[axis]), room = std::max(view[axis], 1.0f);
      // Pulled 100 past the end of a view of 100, it gives about 35; however far the pull, it
      // stays below the size of the view.
      float given = (1 - 1 / (far * 0.55f / room + 1)) * room;
      move[axis] -= std::copysign(far - given, beyond[axis]);
    }
  }
  MoveBy(move);
}

void ScrollView::OnDragEnd(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  if (ScrollView* around = *dragging_ ? nullptr : ListAround(*this)) around->OnDragEnd(event);
  // Only the finger that holds the list lets it go; from then on OnLateFrame glides or springs
  // back.
  if (*by_ == &event) dragging_ = false;
}

void ScrollView::OnPointerScroll(PointerEvent& event) {
  if (!content_ || !viewport() || sensitivity == 0) return;
  Vector2 notches = event.scroll;
  // A plain wheel moves a sideways list too, provided there is nothing to scroll up and down.
  if (horizontal && notches.x == 0 && (!vertical || Overflow().y <= 0)) notches.x = -notches.y;
  Vector2 move{horizontal ? -notches.x * sensitivity : 0, vertical ? -notches.y * sensitivity : 0};
  if (move == Vector2{}) return;
  Stop();
  MoveBy(move - Beyond(move));
}

void ScrollView::OnKeys(bool& taken) {
  if (!content_ || !viewport()) return;
  constexpr float Line = 64;
  // A page leaves 15% of the old view in sight. Home and End ask for the whole overflow and let
  // Beyond cut it to what is left.
  Vector2 page = viewport()->size() * 0.85f, all = Overflow();
  for (auto [key, by] : {std::pair{Key::Up, Vector2{0, -Line}},
                         {Key::Down, {0, Line}},
                         {Key::Left, {Line, 0}},
                         {Key::Right, {-Line, 0}},
                         {Key::PageUp, {0, -page.y}},
                         {Key::PageDown, {0, page.y}},
                         {Key::Space, {0, page.y}},
                         {Key::Home, {0, -all.y}},
                         {Key::End, {0, all.y}}}) {
    Vector2 move{horizontal ? by.x : 0, vertical ? by.y : 0};
    // Keys for an axis that doesn't scroll stay untaken for others.
    if (move == Vector2{} || !Keyboard::Struck(key)) continue;
    Stop();
    MoveBy(move - Beyond(move));
    Keyboard::Take(key);
    taken = true;
  }
}
