/*
 * Builds the round sign that stands above a thing with a card, places it, and turns a click on it
 * into Use of the card. Make builds it once; after that the card calls Place with the current top,
 * the size and whether clicks count. The sign is a node of its own in the scene, so it looks for
 * itself whether its card is still there and active.
 */
#include "app/activity/cards/InfoBadge.h"

#include "app/activity/cards/QueltInfo.h"
#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

InfoBadge& InfoBadge::Make(QueltInfo& card) {
  // 64 units at 0.0045 m each, so 0.288 m across.
  constexpr float Width = 2 * Half / MetresPerUnit, IconSize = 44;
  Node& node = Scenes::Active().Add("InfoBadge");
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 4;
  });
  node.Add<PointerTester>();
  node.Add<RayTester>();
  node.Add<EditExcludeFromBounds>();
  node.Add<CreatorBillboard>().outOfFilms = true;
  node.Need<Box>().SetSize({Width, Width});
  node.SetLocalScale(One * MetresPerUnit);
  node.Add<UI::QueltPaper>();
  auto& badge = node.Add<InfoBadge>();
  badge.card_ = card;
  // Fingers need 7 mm, whatever it looks like.
  constexpr float Finger = 1.75f;  // of its width
  // Only this box takes the pointer: disc and icon give it up, so Place can switch clicks in one
  // spot. On a mobile device it is 112 units wide, not 64.
  Box& reach = UI::QueltUIFactory::Rect(node, "Reach");
  reach.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  reach.SetSize(Vector2{Width, Width} * (DeviceManager::IsMobile() ? Finger : 1));
  badge.reach_ = reach.node().Add<Visual>();
  Image& disc = UI::QueltUIFactory::Rect(node, "Disc").node().Add<Image>();
  disc.SetSprite(CreatorShapes::Disc()).SetColor(UI::QueltPaper::At(node, ColorRole::SurfaceRaised));
  UI::QueltUIFactory::Stretch(disc.box());
  disc.pointerTarget = false;
  Image& icon = CreatorUI::Icon(node, "info", IconSize, ColorRole::TextSecondary);
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  icon.pointerTarget = false;
  return badge;
}

void InfoBadge::Place(Vector3 top, float size, bool pressed) {
  reach_->pointerTarget = pressed;
  constexpr float Letters = 33;  // as large as these would be: a sign is a little larger
  node().Get<CreatorBillboard>()->letters = Letters / size;
  if (DeviceManager::IsHeadset()) node().SetLocalScale(One * (MetresPerUnit * size));
  // Comes after the scale, which it reads. At 0.0045 the middle stands 32 units or 0.144 m plus
  // the gap of 0.076 m above the top, so 0.22 m.
  node().SetPosition(top + Up * (Half / MetresPerUnit * node().localScale().y + Gap));
}

void InfoBadge::Use() {
  if (card_) card_->Use();
}

void InfoBadge::OnLateFrame() {
  if (!card_ || !card_->ActiveAndEnabled()) node().SetActive(false);
}

void InfoBadge::OnPointerClick(PointerEvent& event) {
  if (event.button == PointerEvent::Left && !QueltWorldClicks::Blocked()) Use();
}

}  // namespace Quelt::Creator
