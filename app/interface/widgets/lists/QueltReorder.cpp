/*
 * Carries a row under the pointer while a gap in the layout shows where it would land. The start
 * of a drag decides between lifting the row and handing the drag to the scroll view, and the
 * shared drag state then tells which of the two gets each event. Lifting takes the row out of the
 * layout and puts the gap in its place, each move shifts the gap among the other rows, and
 * dropping puts the row where the gap was and reports both indices. The frame handler times the
 * hold and scrolls near the edges.
 */
#include "app/interface/widgets/lists/QueltReorder.h"

#include <algorithm>

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/FingerReach.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {

constexpr float Lifted = 1.04f;  // under a finger, the row that is carried is larger than the others

Node& AddEdge(Box& on, const Color& color, int thickness) {
  Box& box = QueltUIFactory::Rect(on.node(), "LiftEdge");
  QueltUIFactory::Stretch(box);
  QueltUIFactory::Size(box.node()).SetIgnored(true);
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(QueltSprites::RoundedOutline(10, thickness)).SetMode(Image::Mode::Sliced).SetFillsCenter(false);
  image.SetColor(color);
  return box.node();
}

// The local position is that of the pivot: with a pivot of 1 and a height of 40, the middle lies
// 20 below it.
float MiddleOf(const Box& box) { return box.node().localPosition().y + (0.5f - box.pivot().y) * box.height(); }

}  // namespace

// May be called again for the same row: group and handler are replaced, while a grip that it
// already has stays.
QueltReorder* QueltReorder::On(Box* row, std::string_view group, Action<int, int> moved, bool withGrip, Node* gripIn) {
  if (!row) return nullptr;
  QueltReorder& reorder = row->node().Need<QueltReorder>();
  reorder.group = group;
  reorder.moved = std::move(moved);
  if (withGrip && !reorder.grip) {
    // Two wide lines, as on other tablets and phones: six small dots vanish below a finger.
    const bool isMobile = DeviceManager::IsMobile();
    Image& grip =
        QueltIconSprites::Make(gripIn ? *gripIn : row->node(), "Grip", isMobile ? "drag_handle" : "drag_indicator",
                               isMobile ? 30 : 18, QueltPaper::At(row->node(), ColorRole::TextMuted));
    grip.pointerTarget = true;
    grip.node().SetIndex(0);
    QueltUIFactory::Size(grip.node(), isMobile ? 26 : 16, -1, 0);
    grip.node().Add<FingerReach>();
    QueltTooltipTarget::Explain(&grip, "common.reorder.tip");
    reorder.grip = grip.node();
  }
  return &reorder;
}

// The row still belongs to its group, so the others count it in their indices and can change
// places with it.
QueltReorder* QueltReorder::Still(Box* row, std::string_view group) {
  QueltReorder* reorder = On(row, group, {});
  if (reorder) reorder->still = true;
  return reorder;
}

// Takes only active direct children, in sibling order. The gap has no QueltReorder and so is never
// among them.
std::vector<Box*> QueltReorder::Rows() const {
  std::vector<Box*> rows;
  if (!drag_->list) return rows;
  for (Node* child : drag_->list->node().children()) {
    auto* row = child->active() ? child->Get<QueltReorder>() : nullptr;
    if (row && row->group == group) rows.push_back(child->Get<Box>());
  }
  return rows;
}

int QueltReorder::IndexAmong(const std::vector<Box*>& rows) const {
  auto found = std::find(rows.begin(), rows.end(), node().Get<Box>());
  return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

// Looked up once and then kept. If no list further out has anything to scroll either, the nearest
// one stays.
ScrollView* QueltReorder::Scroll() {
  if (drag_->scroll || !node().parent()) return drag_->scroll.Get();
  auto* list = node().parent()->Above<ScrollView>();
  drag_->scroll = Ref<ScrollView>(list);
  // Where a list shows all that it holds, the page around it may scroll.
  while (list && list->Overflow().y <= 0)
    list = list->node().parent() ? list->node().parent()->Above<ScrollView>() : nullptr;
  if (list) drag_->scroll = *list;
  return drag_->scroll.Get();
}

float QueltReorder::PointerHeight() const {
  Canvas* canvas = Canvas::Of(node());
  auto point = drag_->list->PointAt(drag_->at, canvas ? canvas->view() : nullptr);
  return point ? point->y : 0;
}

// ---- the pointer

void QueltReorder::OnPointerDown(PointerEvent& event) {
  drag_->pressedAt = Clock::RealTime();
  drag_->held = false;
  drag_->touch = event.kind == PointerEvent::Touch;
  Wake();
}

void QueltReorder::OnPointerUp(PointerEvent&) {
  drag_->pressedAt = -1;
  if (std::exchange(drag_->held, false) && !drag_->carrying) node().Need<Group>().SetAlpha(1);
}

void QueltReorder::OnDragReady(PointerEvent& event) {
  if (Scroll()) Scroll()->OnDragReady(event);
}

void QueltReorder::OnDragBegin(PointerEvent& event) {
  if (drag_->by || event.button != PointerEvent::Left) return;  // one finger or button at a time
  drag_->by = event;
  Node* first = event.pressHit.node.Get();
  bool byGrip = grip && first && first->IsBelow(*grip);
  const bool scrolls = event.kind == PointerEvent::Touch && Scroll() && Scroll()->Overflow().y > 0;
  // A mouse lifts the row at once, as does a finger where nothing overflows. In a list that
  // scrolls, a finger needs the grip or a finished hold. A still row always hands the drag on.
  if (!still && (byGrip || drag_->held || !scrolls)) return Lift(event);
  drag_->scrolling = true;
  drag_->pressedAt = -1;
  if (Scroll()) Scroll()->OnDragBegin(event);
}

void QueltReorder::OnDrag(PointerEvent& event) {
  if (drag_->by != &event) return;
  if (drag_->carrying) {
    drag_->at = event.position;
    Follow();
  } else if (drag_->scrolling && Scroll()) {
    Scroll()->OnDrag(event);
  }
}

void QueltReorder::OnDragEnd(PointerEvent& event) {
  if (drag_->by != &event) return;
  drag_->by = nullptr;
  if (drag_->carrying) return Drop();
  if (std::exchange(drag_->scrolling, false) && Scroll()) Scroll()->OnDragEnd(event);
}

void QueltReorder::OnDragCancel(PointerEvent& event) {
  // With the gap back at the start, the drop that follows finds the old index and reports no move.
  if (drag_->by == &event && drag_->gap) drag_->gap->node().SetIndex(drag_->fromSibling);
  OnDragEnd(event);
}

void QueltReorder::OnDisable() {
  drag_->by = nullptr;
  if (drag_->carrying) Drop();
}

void QueltReorder::OnFrame() {
  Drag& drag = *drag_;
  bool waits = !still && drag.touch && drag.pressedAt >= 0 && !drag.held && !drag.carrying && !drag.scrolling;
  if (waits && Clock::RealTime() - drag.pressedAt >= HoldSeconds) {
    drag.held = true;
    node().Need<Group>().SetAlpha(0.8f);
  }
  // Rests only when nothing is pressed or carried; OnPointerDown and Lift wake it again.
  if (drag.carrying)
    AutoScroll();
  else if (drag.pressedAt < 0)
    Rest();
}

// ---- carrying

void QueltReorder::Lift(const PointerEvent& event) {
  Drag& drag = *drag_;
  drag.list = node().parent() ? Ref<Box>(node().parent()->Get<Box>()) : nullptr;
  std::vector<Box*> rows = Rows();
  drag.from = IndexAmong(rows);
  // Nothing has been changed so far, so a lone row simply stays, and the rest of this drag neither
  // carries nor scrolls.
  if (drag.from < 0 || rows.size() < 2) return;
  drag.fromSibling = node().index();
  drag.held = false;
  drag.carrying = true;
  Wake();
  drag.pressedAt = -1;
  drag.at = event.position;

  Box& row = *node().Get<Box>();
  Box& gap = QueltUIFactory::Rect(drag.list->node(), "Gap");
  // As high as the row, so that the rows below keep their places when the row leaves the layout.
  QueltUIFactory::Size(gap.node(), -1, row.height(), 1);
  gap.node().SetIndex(drag.fromSibling);
  const Color accent = QueltPaper::At(gap.node(), ColorRole::Accent);
  Image& fill = gap.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  fill.SetSprite(QueltSprites::Rounded(10)).SetMode(Image::Mode::Sliced).SetColor(accent.WithAlpha(0.08f));
  AddEdge(gap, accent.WithAlpha(0.45f), 1);
  drag.gap = gap;

  LayoutSize& size = node().Need<LayoutSize>();
  drag.wasIgnored = size.ignored();
  size.SetIgnored(true);
  drag.rowX = node().localPosition().x;
  // Behind all its siblings, the row doesn't shift the indices of the gap and the other rows,
  // which Follow compares.
  node().SetIndex(INT32_MAX);
  Group& group = node().Need<Group>();
  group.SetAlpha(1);
  group.SetBlocksHits(false);
  drag.edge = AddEdge(row, accent, 2);
  if (DeviceManager::IsMobile()) node().SetLocalScale(One * Lifted);
  // Taken once, so that the row keeps the distance at which it was grabbed and doesn't jump to the
  // pointer.
  drag.grabOffset = node().localPosition().y - PointerHeight();
  Follow();
}

void QueltReorder::Follow() {
  Drag& drag = *drag_;
  if (!drag.list || !drag.gap) return;
  Vector3 place = node().localPosition();
  node().SetLocalPosition({drag.rowX, PointerHeight() + drag.grabOffset, place.z});
  Box& row = *node().Get<Box>();
  std::vector<Box*> others = Rows();
  std::erase(others, &row);
  if (others.empty()) return;  // they were removed meanwhile
  // A neighbour makes room once the row covers half of it: by its upper edge on the way up, by its lower one down.
  // Where it makes room doesn't depend on which way it has moved before.
  const float half = row.height() / 2, middle = MiddleOf(row);
  const int gap = drag.gap->node().index();
  const auto above = static_cast<size_t>(std::count_if(others.begin(), others.end(), [&](Box* other) {
    // Heights count upwards. Of three rows, 40 high with middles at -20, -60 and -100, the first
    // is carried to -45: the second counts as above, since -60 > -65. Once it has moved up to -20
    // it still does, since -20 > -25, so the gap doesn't flicker.
    return MiddleOf(*other) > (other->node().index() < gap ? middle + half : middle - half);
  }));
  int target = above < others.size() ? others[above]->node().index() : others.back()->node().index() + 1;
  int now = drag.gap->node().index();
  // Taking the gap out moves everything behind it forward by one: from 0 to just before index 2,
  // it has to go to 1.
  if (now < target) --target;
  if (now != target) drag.gap->node().SetIndex(target);
  node().SetIndex(INT32_MAX);
}

void QueltReorder::AutoScroll() {
  ScrollView* list = Scroll();
  const Canvas* canvas = Canvas::Of(node());
  // The list moves even under a finger that rests, so the row has to be placed anew.
  if (list && ScrollAtEdge(*list, drag_->at, canvas ? canvas->view() : nullptr)) Follow();
}

bool QueltReorder::ScrollAtEdge(ScrollView& list, Vector2 pixel, const View* view) {
  Box *area = list.viewport(), *content = list.content();
  if (!area || !content) return false;
  auto point = area->PointAt(pixel, view);
  if (!point) return false;
  // The push grows from 0 at the inner side of the band to 1 at the edge of the area, and stays 1
  // beyond. 12 units into the band of 48 make 0.25, which is 175 units a second.
  float top = area->rect().top() - EdgeBand, bottom = area->rect().y + EdgeBand;
  float push = point->y > top      ? -Clamp01((point->y - top) / EdgeBand)
               : point->y < bottom ? Clamp01((bottom - point->y) / EdgeBand)
                                   : 0;
  if (std::abs(push) < 0.01f) return false;
  Vector2 place = content->anchoredPosition();
  float next =
      std::clamp(place.y + push * 700 * Clock::RealDelta(), 0.0f, std::max(0.0f, content->height() - area->height()));
  if (std::abs(next - place.y) <= 0.01f) return false;
  content->SetAnchoredPosition({place.x, next});
  return true;
}

void QueltReorder::Drop() {
  Drag& drag = *drag_;
  // Cleared first, so that OnDisable doesn't drop the row a second time if the handler below
  // disables it.
  drag.carrying = false;
  if (!drag.gap || !drag.list) return;
  // Read while the gap still exists. Once it is destroyed, this index puts the row exactly where
  // the gap stood.
  int place = drag.gap->node().index();
  DestroyNow(drag.gap->node());
  if (drag.edge) DestroyNow(*drag.edge);
  node().SetLocalScale(One);
  node().Need<LayoutSize>().SetIgnored(drag.wasIgnored);
  Group& group = node().Need<Group>();
  group.SetAlpha(1);
  group.SetBlocksHits(true);
  node().SetIndex(place);
  Layout::Mark(drag.list->node());
  int to = IndexAmong(Rows());
  // Nothing is touched after the handler, which may rebuild the list and remove this row.
  if (to >= 0 && to != drag.from) return moved(drag.from, to);
  // The gap can pass children outside the group without changing the row's index among its own;
  // that is taken back, as is the move of a row that Rows no longer finds.
  if (place != drag.fromSibling) node().SetIndex(drag.fromSibling);
}

}  // namespace Quelt::UI
