/*
 * Puts a plain icon into a box at once and swaps it for the item's picture when that has loaded,
 * without making the caller wait.
 */
#include "app/activity/items/ItemFrame.h"

#include "app/activity/items/ItemVisuals.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

namespace {

Task<> Bring(Ref<Node> frame, Ref<Image> meanwhile, std::shared_ptr<const ItemDef> def) {
  const Own<Sprite> picture = co_await ItemVisuals::Picture(std::move(def));
  // The box or icon may be gone by the time the picture arrives, hence the Refs. If there is no
  // picture, the icon stays.
  if (!picture || !frame || !meanwhile) co_return;
  meanwhile->node().SetActive(false);
  Image& image = UI::QueltUIFactory::Rect(*frame, "Picture").node().Add<Image>();
  image.SetSprite(picture).SetKeepsAspect(true);
  image.pointerTarget = false;
  UI::QueltUIFactory::Stretch(image.box());
  CreatorUI::Loose(image);
}

}  // namespace

void ItemFrame::Fill(Node& frame, std::shared_ptr<const ItemDef> def, float iconSize) {
  constexpr float LargestIcon = 48;
  // The size is capped: 64 becomes 48, while 32 stays 32.
  Image& icon = CreatorUI::Icon(frame, "inventory_2", std::min(iconSize, LargestIcon), ColorRole::TextMuted);
  CreatorUI::Loose(icon);
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  icon.pointerTarget = false;
  if (def) Bring(frame, icon, std::move(def)).Forget();
}

}  // namespace Quelt::Creator
