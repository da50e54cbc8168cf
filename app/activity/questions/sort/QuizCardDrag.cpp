/*
 * Carries a card from the deck to a group. When a drag begins, a slightly transparent copy is
 * built on the canvas root, OnDrag moves it with the pointer, and Drop destroys it when the drag
 * ends or is cancelled or the component is disabled. The zone recognises such a drag by the
 * QuizCardDrag on the dragged node, lights its edge and runs the action it was given, without
 * learning which card came.
 */
#include "app/activity/questions/sort/QuizCardDrag.h"

#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/lists/QueltReorder.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void QuizCardDrag::OnDragBegin(PointerEvent& event) {
  Drop();
  Canvas* canvas = Canvas::Of(node());
  // The picture is asked for only when there are no words, and a function that was not set counts
  // as empty. With neither, nothing is carried.
  const std::string text = words ? words() : "", link = text.empty() && picture ? picture() : "";
  if (!canvas || (text.empty() && link.empty())) return;
  // It hangs from the root of the canvas, so scrolling the list does not move it along.
  Box& card = CreatorUI::Card(canvas->Root().node(), "CarriedCard", ColorRole::SurfaceRaised, 12, 10, 0);
  CreatorUI::Loose(card);
  card.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize(text.empty() ? Vector2{180, 110} : Vector2{300, 64});
  // The copy lies under the pointer and would otherwise take the hits meant for the zone below it.
  card.node().Add<Group>([](Group& group) {
    group.SetBlocksHits(false);
    group.SetAlpha(0.95f);
  });
  CreatorUI::Edge(card, UI::QueltPaper::At(node(), ColorRole::Accent));
  if (text.empty()) {
    Image& frame = Factory::Panel(card, "Picture", ColorRole::Surface, 8);
    Factory::Size(frame, -1, 90, 1);
    CreatorPicture::Show(frame, link, {.inset = 2});
  } else {
    ::Label& label = CreatorUI::Words(card, text, TextRole::BodyStrong);
    label.SetTags(false).SetWrap(true).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Center, AlignY::Middle);
    Factory::Size(label, -1, 44, 1);
  }
  card_ = card;
  by_ = event;
  OnDrag(event);
  Wake();
}

void QuizCardDrag::OnDrag(PointerEvent& event) {
  const Box* layer = card_ ? card_->node().parent()->Get<Box>() : nullptr;
  if (!layer) return;
  // The anchors sit in the middle of the layer, so the point is measured from its centre: with a
  // centre at x 400, a pointer at x 500 gives 100.
  if (auto point = event.PointOn(*layer)) card_->SetAnchoredPosition(*point - layer->rect().center());
}

// At the edge of its list, the card scrolls it.
void QuizCardDrag::OnFrame() {
  // Scrolling is done each frame because a pointer held still at the edge sends no drag events.
  // With nothing carried it rests until OnDragBegin wakes it.
  if (!card_ || !by_) return Rest();
  if (auto* list = node().Above<ScrollView>()) UI::QueltReorder::ScrollAtEdge(*list, by_->position, by_->pressView());
}

void QuizCardDrag::Drop() {
  if (card_) Destroy(card_->node());
  card_ = nullptr;
  by_ = nullptr;
}

QuizDropZone& QuizDropZone::On(Box& card, Action<> dropped) {
  auto& zone = card.node().Need<QuizDropZone>();
  zone.dropped_ = std::move(dropped);
  return zone;
}

bool QuizDropZone::Carrying(const PointerEvent& event) {
  return event.dragging && event.dragged && event.dragged->Get<QuizCardDrag>();
}

void QuizDropZone::OnPointerEnter(PointerEvent& event) {
  if (Carrying(event)) CreatorUI::Edge(node(), UI::QueltPaper::At(node(), ColorRole::Accent));
}

void QuizDropZone::OnPointerExit(PointerEvent&) { CreatorUI::PlainEdge(node()); }

void QuizDropZone::OnDrop(PointerEvent& event) {
  if (!event.dragged || !event.dragged->Get<QuizCardDrag>()) return;
  CreatorUI::PlainEdge(node());
  dropped_();
}

}  // namespace Quelt::Creator
