/*
 * Measures labels, boxes and pictures late in the frame and writes the outcome into layout sizes,
 * box sizes or a scale. Most components here rest after measuring and are woken by a rewritten
 * text, a new picture or a resized frame; where a part is still missing, most return before they
 * rest and so try again in the next frame. QueltFitOnScreen doesn't rest, as nothing tells it of a
 * change. QueltEvenLines and QueltCoverFit work once per call.
 */
#include "app/interface/widgets/QueltLayoutFits.h"

#include <cmath>

#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

void QueltAspectBox::OnLateFrame() {
  // It may rest even before the box has a width, since OnResized wakes it when one comes.
  Rest();
  auto* size = node().Get<LayoutSize>();
  Box* box = node().Get<Box>();
  if (!size || !box || box->width() < 2) return;
  // A width of 400 gives 225; a width of 200 would give 112.5 and is raised to 120.
  float height = std::max(atLeast, box->width() * ratio);
  // The new height resizes the box, which wakes this again: here that circle ends.
  if (std::abs(height - applied_) < 0.5f) return;
  applied_ = height;
  size->SetMinHeight(height).SetPreferredHeight(height).SetFlexibleHeight(0);
}

void QueltBubbleWidth::OnLateFrame() {
  if (!label) label = Ref<Label>(node().Get<Label>());
  auto* size = node().Get<LayoutSize>();
  if (!label || !size) return;
  label->rewritten.Listen(this, &QueltBubbleWidth::Wake);
  Rest();
  size->SetPreferredWidth(std::min(label->Preferred(atMost).x, atMost));
}

void QueltChipFit::OnLateFrame() {
  if (!label || !plate) return;
  label->rewritten.Listen(this, &QueltChipFit::Wake);
  Rest();
  // Padding counts once on each side: with a text of 60, padding of 12 and a mark of 20, the plate
  // is 104 wide, if `least` isn't more.
  float width = label->text().empty() ? 0 : label->Preferred().x,
        whole = std::max(least, padding + width + padding + mark);
  label->node().Need<LayoutSize>().SetMinWidth(width).SetPreferredWidth(width);
  plate->SetSize(0, whole);
  if (auto* size = plate->node().Get<LayoutSize>()) size->SetMinWidth(whole).SetPreferredWidth(whole);
}

void QueltFitLabel::OnEnable() {
  auto* button = node().Get<QueltButton>();
  auto* skin = node().Get<QueltButtonSkin>();
  // A label set from outside goes first, then that of the button, that of the skin, and the first
  // one found below.
  if (!label && button) label = button->label;
  if (!label && skin) label = skin->label;
  if (!label) label = Ref<Label>(node().Below<Label>());
}

void QueltFitLabel::OnLateFrame() {
  auto* size = node().Get<LayoutSize>();
  if (!label || !size) return;
  label->rewritten.Listen(this, &QueltFitLabel::Wake);
  Rest();
  // A text of 200 makes 252; one of 60 makes 112 and is raised to 150.
  float width = std::clamp(label->Preferred().x + room, atLeast, atMost);
  if (std::abs(width - size->width().preferred) >= 0.5f) size->SetMinWidth(width).SetPreferredWidth(width);
}

QueltFitOnScreen* QueltFitOnScreen::On(Box* card, float margin) {
  if (!card) return nullptr;
  auto& fit = card->node().Need<QueltFitOnScreen>();
  fit.margin = margin;
  return &fit;
}

void QueltFitOnScreen::OnLateFrame() {
  Box* card = node().Get<Box>();
  if (!area_) {
    if (Canvas* canvas = Canvas::Of(node())) area_ = Ref<Box>(canvas->Root().node().Get<Box>());
  }
  if (!card || !area_) return;
  const Node* parent = node().parent();
  // Of the card only the parent's scale is taken. With its own, each correction would change the
  // next measurement.
  const float own = parent ? std::abs(parent->worldScale().x) : 1, around = std::abs(area_->node().worldScale().x);
  const Vector2 room = (area_->size() - Vector2{2 * margin, 2 * margin}) * around, size = card->size() * own;
  if (std::min({room.x, room.y, size.x, size.y}) <= 1) return;
  // Room for 1000 by 600 and a card of 1200 by 500 give 0.83. The 1 keeps a small card from
  // growing.
  const float scale = std::min({room.x / size.x, room.y / size.y, 1.0f});
  if (std::abs(scale - node().localScale().x) > 0.002f) node().SetLocalScale({scale, scale, 1});
}

void QueltClampWidth::OnLateFrame() {
  auto* label = node().Get<Label>();
  auto* size = node().Get<LayoutSize>();
  if (!label || !size) return;
  label->rewritten.Listen(this, &QueltClampWidth::Wake);
  Rest();
  // The upper limit is applied last, so it wins if `min` is greater than `max`.
  size->SetPreferredWidth(std::min(std::max(label->Preferred().x, min), max));
}

void QueltEvenLines::Fit(Label& label, float width) {
  // Margins from an earlier call would falsify the measurements.
  label.SetMargins({});
  float height = label.Preferred(width).y, narrow = width / 2, wide = width;
  if (height <= label.Preferred().y + 0.5f) return;  // one line
  // Halving finds the narrowest width that needs no more lines than the full one. `wide` fits at
  // every step; from 400, six halvings bring the gap from 200 to about 3.
  while (wide - narrow > 4) {
    float middle = (narrow + wide) / 2;
    (label.Preferred(middle).y > height + 0.5f ? narrow : wide) = middle;
  }
  float side = std::floor((width - wide) / 2);
  label.SetMargins({side, 0, side, 0});
}

Vector2 QueltCoverFit::Fit(Image* picture) {
  Node* parent = picture && picture->sprite() ? picture->node().parent() : nullptr;
  Box* frame = parent ? parent->Get<Box>() : nullptr;
  if (!frame || frame->width() < 2 || frame->height() < 2) return {};
  Vector2 image = picture->sprite()->size(), size = frame->size();
  float own = image.x / std::max(image.y, 1.0f), wanted = size.x / size.y;
  picture->SetKeepsAspect(false);
  picture->box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  // The picture overlaps on one axis only: 16 by 9 in a frame of 100 by 100 becomes about 178 by
  // 100.
  picture->box().SetSize(own > wanted ? Vector2{size.y * own, size.y} : Vector2{size.x, size.x / std::max(own, 1e-4f)});
  return size;
}

void QueltCoverPlaceholder::OnEnable() {
  if (cover) Show();
}

// At once: without a picture, its image would be white.
void QueltCoverPlaceholder::Show() {
  const bool pictured = bool(cover->sprite());
  cover->SetEnabled(pictured);
  if (mark) mark->SetActive(!pictured);
  Wake();
}

void QueltCoverPlaceholder::OnLateFrame() {
  if (!cover) return;
  Node* parent = cover->node().parent();
  cover->pictured.Listen(this, &QueltCoverPlaceholder::Show);
  if (Box* frame = parent ? parent->Get<Box>() : nullptr) frame->resized.Listen(this, &QueltCoverPlaceholder::Wake);
  Show();  // a picture that was in memory came before anybody listened
  // After Show, which wakes the component: the other way round it would measure in every frame.
  Rest();
  QueltCoverFit::Fit(cover.Get());
}

}  // namespace Quelt::UI
