#include "app/making/toolbox/QueltSpawnDrag.h"

#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "engine/device/Texture.h"
#include "engine/interface/controls/ScrollView.h"

using Quelt::UI::QueltContextMenu;

void QueltSpawnDrag::Look(const ToolBoxBTN& tile, const Own<Sprite>& poster) {
  if (*Preview && tile.feature.empty()) return (*Preview)(tile, poster);
  TileSpawner::Place(tile).Forget();
}

void QueltSpawnDrag::OnPointerClick(PointerEvent& event) {
  const Offer offer = offered();
  if (!offer.tile) return;
  if (event.button == PointerEvent::Left) return Look(*offer.tile, offer.poster);
  if (event.button == PointerEvent::Right) OpenMenu(offer, event.position);
}

void QueltSpawnDrag::OpenMenu(const Offer& offer, Vector2 at) {
  using Item = QueltContextMenu::Item;
  const ToolBoxBTN tile = *offer.tile;
  const auto place = [&tile](TileSpawner::As as) {
    return Action<>([tile, as] { TileSpawner::Place(tile, as).Forget(); });
  };
  std::vector<Item> items;
  if (*Preview && tile.feature.empty())
    items.push_back(
        Item::Keyed("menu.preview", "visibility", Action<>([tile, poster = offer.poster] { Look(tile, poster); })));
  items.push_back(Item::Keyed("menu.place", "add", place(TileSpawner::As::Thing)));
  const bool picture = tile.objtype == ToolBoxBTN::myimage;
  if (picture || tile.objtype == ToolBoxBTN::myvideo)
    items.push_back(Item::Keyed("menu.as360", "public", place(TileSpawner::As::Around)));
  if (picture) items.push_back(Item::Keyed("menu.asSky", "dark_mode", place(TileSpawner::As::Sky)));
  QueltContextMenu::Open(at, items);
}

// ---- dragging

ScrollView* QueltSpawnDrag::List() const { return node().parent() ? node().parent()->Above<ScrollView>() : nullptr; }

bool QueltSpawnDrag::InDock(const PointerEvent& event) const {
  const Box* dock = QueltSpawnDock::Instance ? QueltSpawnDock::Instance->Card() : nullptr;
  const auto at = dock ? event.PointOn(*dock) : std::nullopt;
  return at && dock->rect().Contains(*at);
}

void QueltSpawnDrag::OnDragReady(PointerEvent& event) {
  if (ScrollView* list = List()) list->OnDragReady(event);
}

void QueltSpawnDrag::OnDragBegin(PointerEvent& event) {
  Drop();
  if (event.button != PointerEvent::Left) return;
  if (InDock(event) && List()) {
    doing_ = Doing::Scrolling;
    List()->OnDragBegin(event);
  } else {
    Take();
  }
}

void QueltSpawnDrag::OnDrag(PointerEvent& event) {
  if (doing_ == Doing::Scrolling) {
    if (InDock(event)) return List()->OnDrag(event);
    List()->OnDragEnd(event);
    Take();
  }
  if (doing_ == Doing::Placing && ghost_) ghost_->Aim(event.position);
}

void QueltSpawnDrag::OnDragEnd(PointerEvent& event) {
  if (doing_ == Doing::Scrolling && List()) List()->OnDragEnd(event);
  if (doing_ == Doing::Placing && ghost_ && ghost_->Aimed() && event.dragged)
    TileSpawner::Place(*taken_, TileSpawner::As::Thing, ghost_->Spot()).Forget();
  Drop();
}

void QueltSpawnDrag::Take() {
  const Offer offer = offered();
  if (!offer.tile) return;
  doing_ = Doing::Placing;
  taken_ = *offer.tile;
  ghost_ = QueltSpawnGhost::Make(*offer.tile, offer.poster ? offer.poster->sharedTexture() : nullptr);
}

void QueltSpawnDrag::Drop() {
  doing_ = Doing::Nothing;
  taken_.reset();
  if (ghost_) Destroy(ghost_->node());
  ghost_ = nullptr;
}

void QueltSpawnDrag::OnDragCancel(PointerEvent& event) {
  if (doing_ == Doing::Scrolling) return OnDragEnd(event);
  Drop();
}
