/*
 * Shows where the keyboard focus is by a ring that is built anew whenever the selection moves.
 * Each late frame compares the selected node with the one handled last, and on a change removes
 * the old ring before Draw makes the next. Draw takes its shape from the graphic that shows the
 * control's state, and falls back to the control itself.
 */
#include "app/interface/focus/QueltFocusRing.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

void QueltFocusRing::Install() { Scenes::Kept().Add("QueltFocusRing").Add<QueltFocusRing>(); }

namespace {

// Rows are often as wide as the list that clips them.
bool Fits(const Box& box, float around) {
  auto* clip = box.node().parent() ? box.node().parent()->Above<ClipBox>() : nullptr;
  if (!clip) return true;
  Matrix4 toClip = clip->node().world().Inverse();
  auto corners = box.Corners();
  Rect area = clip->node().Get<Box>()->rect();
  // Compared in the clip's own space, and only sideways. A row from 0 to 400 in a list just as
  // wide does not fit with 4 around it, since -4 lies left of the list.
  return toClip.Point(corners[0]).x - around >= area.x && toClip.Point(corners[2]).x + around <= area.right();
}

}  // namespace

// Around the part that shows the control's state, with the same corners; inside where there is no room.
Image& QueltFocusRing::Draw(Node& control) {
  // The corners and heights read below would be out of date for a control that was just added or
  // resized.
  Layout::Update();
  const QueltTheme* theme = QueltPaper::ThemeAt(control);
  float width = theme ? theme->metrics.focusRingWidth : 2, radius = theme ? theme->metrics.radiusSmall : 6;
  auto* known = control.Get<Control>();
  Graphic* look = known ? known->target.Get() : nullptr;
  auto* plate = dynamic_cast<Image*>(look);
  const Own<Sprite> shape = plate ? plate->sprite() : nullptr;
  Node& around = look ? look->node() : control;
  // With a width of 2 the ring stands 4 away from a plain shape, and 6 away from an icon or where
  // there is no shape.
  float outside = shape && shape->icon.empty() ? 2 * width : 3 * width;
  if (!look || !Fits(*around.Get<Box>(), outside)) outside = 0;
  // A whole image is taken as rounded by half its height. Otherwise the sprite's border is turned
  // into interface units: 24 at 200 pixels per unit and a multiplier of 1 gives 12.
  if (shape && plate->mode() == Image::Mode::Whole)
    radius = plate->box().height() / 2;
  else if (shape)
    radius = shape->borders.left * 100 / (shape->pixelsPerUnit * plate->multiplier());
  // The radius grows with the distance, so that both curves run parallel: 12 with a distance of 4
  // becomes 16.
  Image& ring =
      QueltUIFactory::Outline(around, "Focus", ColorRole::FocusRing, radius + outside, static_cast<int>(width));
  QueltUIFactory::Stretch(ring.box(), -outside);
  QueltUIFactory::Size(ring).SetIgnored(true);
  return ring;
}

void QueltFocusRing::OnLateFrame() {
  Node* wanted = EventSystem::Selected();
  auto* field = wanted ? wanted->Get<TextField>() : nullptr;
  auto* own = field ? field->node().Above<QueltField>() : nullptr;
  // A QueltField in error gets the ring after all when nobody types in it, because its edge then
  // shows the error and can't show the focus.
  if (field && (field->typing() || (own && !own->HasError()))) wanted = nullptr;
  if (wanted == shown_.Get()) return;
  if (ring_) {
    ring_->SetActive(false);  // never two of them, not even for a frame
    Destroy(*ring_);
  }
  ring_ = nullptr;
  // Remembered even if no ring is drawn, so that the same node is not examined again in the next
  // frame.
  shown_ = Ref<Node>(wanted);
  if (wanted && (wanted->Get<Control>() || wanted->Get<ScrollView>())) ring_ = Ref<Node>(Draw(*wanted));
}

}  // namespace Quelt::UI
