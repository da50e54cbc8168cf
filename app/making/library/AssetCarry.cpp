/*
 * Lets a file or folder be carried from its card to another folder. Begin remembers the entry,
 * makes the ghost that follows the pointer and raises a bar of folders to drop on; Move and
 * OnLateFrame then have Aim look for the place below. Aim leaves its answer in hovering_ and
 * allowed_, which Mark uses for the colours and End for the move itself. A live ghost_ is the sign
 * that something is being carried, and Drop clears that state whether or not a move follows.
 */
#include "app/making/library/AssetCarry.h"

#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/library/AssetActions.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;
using Kind = QueltObjectKinds::Kind;
using Mode = QueltAssetCard::Mode;

namespace {

const QueltTheme& CurrentTheme() { return *QueltThemes::Current(); }

Label& Line(Node& parent, const char* name, float size, const Color& colour) {
  Label& text = Factory::Text(parent, name, TextRole::Body, "", "", Align::MiddleLeft);
  Cards::Words(text, size, 1, &colour).SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  return text;
}

// The shade reaches beyond its parent, so 6, 4, 14 gives 6 units at either side, 4 above and 14
// below. Layout has to ignore it, or it would take up room among the contents.
Image& Shade(Node& parent, float radius, int side, int top, int bottom, float alpha) {
  Box& box = Factory::Rect(parent, "Shade");
  box.SetAnchors({0, 0}, {1, 1})
      .SetOffsetMin({static_cast<float>(-side), static_cast<float>(-bottom)})
      .SetOffsetMax({static_cast<float>(side), static_cast<float>(top)});
  Factory::Size(box).SetIgnored(true);
  return box.node().Add<Image>([&](Image& image) {
    image.pointerTarget = false;
    image.SetSprite(QueltSprites::Shadow(static_cast<int>(radius), side, top, bottom)).SetMode(Image::Mode::Sliced);
    image.SetColor({0, 0, 0, alpha});
  });
}

}  // namespace

// ---- what may go where

bool AssetCarry::Accepts(const AssetEntry& carried, const QueltAssetDrop& target) {
  // Only a file may go into a folder that is yet to be made; folders and entries still without
  // their file are refused.
  if (target.makeNew) return bool(carried.file);
  // A folder must not land inside itself or where it already is: A/B may go to the top or into C,
  // but not into A or A/B/D. Type folders take files only.
  if (carried.mode == Mode::Folder) {
    const std::string parent = MediaLibrary::Parent(carried.path);
    if (target.root) return !parent.empty();
    return !target.typeFolder && !target.path.empty() && !MediaLibrary::Within(target.path, carried.path) &&
           !MediaLibrary::Same(target.path, parent);
  }
  if (!carried.file) return false;
  const std::string folder = carried.file->item.Folder();
  if (target.root) return !folder.empty();
  // A file in no folder already lies in the type folder of its kind, so this takes only files of
  // that kind which come out of a real folder.
  if (target.typeFolder) return !folder.empty() && target.kind == static_cast<int32_t>(carried.kind);
  return !target.path.empty() && !MediaLibrary::Same(target.path, folder);
}

// Give plate and edge their resting colours before this call: they are read here once, and Mark
// goes back to them when the pointer leaves.
void AssetCarry::MakeDrop(Node& place, Image& plate, Image& edge, const std::function<void(QueltAssetDrop&)>& fill) {
  place.Add<QueltAssetDrop>([&](QueltAssetDrop& drop) {
    drop.plate = plate;
    drop.edge = edge;
    drop.restPlate = plate.color();
    drop.restEdge = edge.color();
    fill(drop);
  });
}

// ---- on the way

void AssetCarry::Begin(QueltAssetCard& card, PointerEvent& event) {
  QueltContextMenu::Close();
  Drop();
  carried_ = {card.mode,
              static_cast<Kind>(card.kind),
              card.path,
              Own<AssetFile>(dynamic_cast<AssetFile*>(card.item.Get())),
              {}};
  card_ = card;
  // The order counts: MakeGhost reads carried_, ShowBar puts ghost_ in front of the bar it makes,
  // and Move needs the ghost to place and the bar to aim at.
  MakeGhost(card);
  ShowBar();
  Move(event);
  card.page->Paint(card);
  Wake();
}

void AssetCarry::Move(PointerEvent& event) {
  if (!ghost_) return;
  pointer_ = event.position;
  Box& page = node().Need<Box>();
  if (auto place = page.PointAt(pointer_, QueltScreen::CameraFor(&page))) {
    const Rect area = page.rect();
    // Counted from the page's lower left corner, where the ghost is anchored, and kept clear of
    // the pointer: if the page's rect begins at -400, -300, a pointer at 0, 0 puts the ghost at
    // 420, 314.
    ghost_->SetAnchoredPosition(*place - Vector2{area.x, area.y} + Vector2{20, 14});
  }
  Aim();
}

// Also while the pointer rests: the list scrolls below it, and its cards become those of other folders.
void AssetCarry::Aim() {
  std::vector<Hit> hits;
  Hits::All(pointer_, hits);
  QueltAssetDrop* target = nullptr;
  // Takes the first hit that lies in an enabled place. The carried folder's own place is passed
  // over, so that what lies behind it can count.
  for (const Hit& hit : hits) {
    auto* drop = hit.node ? hit.node->Above<QueltAssetDrop>() : nullptr;
    if (!drop || !drop->enabled() || (carried_.mode == Mode::Folder && drop->path == carried_.path)) continue;
    target = drop;
    break;
  }
  const bool allowed = target && Accepts(carried_, *target);
  if (target == hovering_.Get() && allowed == allowed_) return;
  // The old place is unmarked first and the new one marked last, because Mark reads allowed_,
  // which has to belong to the new place by then.
  Mark(hovering_.Get(), false);
  allowed_ = allowed;
  hovering_ = Ref<QueltAssetDrop>(target);
  Mark(target, true);
}

void AssetCarry::Mark(QueltAssetDrop* target, bool on) {
  if (!target) return;
  target->marked = on;
  if (auto* card = target->node().Get<QueltAssetCard>()) return card->page->Paint(*card);
  const bool lit = on && allowed_;
  target->plate->SetColor(lit ? CurrentTheme().palette.accentSoft : target->restPlate);
  target->edge->SetColor(lit ? CurrentTheme().palette.accent : target->restEdge);
}

// Its card may have gone meanwhile, and with it the word that it was let go.
void AssetCarry::OnLateFrame() {
  if (!ghost_) return Rest();
  if (!card_ || !card_->Carrying()) return Drop();
  AutoScroll();
  Aim();
}

// Scrolls the list while the pointer is within 70 units of its upper or lower edge, but not while
// it is over the bar, where one aims at a chip.
void AssetCarry::AutoScroll() {
  constexpr float Zone = 70, Speed = 900;  // units, and units a second
  Box* view = scroll ? scroll->viewport() : nullptr;
  if (!view || (bar_ && bar_->node().active() && bar_->Contains(pointer_, QueltScreen::CameraFor(bar_.Get())))) return;
  const auto place = view->PointAt(pointer_, QueltScreen::CameraFor(view));
  const float room = scroll->Overflow().y;
  if (!place || room <= 1) return;
  const Rect area = view->rect();
  const float fromTop = std::abs(area.y + area.height - place->y), fromBottom = std::abs(place->y - area.y);
  const float way = fromTop < Zone ? 1.0f : fromBottom < Zone ? -1.0f : 0.0f;
  if (way == 0) return;
  Vector2 at = scroll->position();
  // Positions run from 0 to 1, so units are divided by the overflow: with 1800 units of it and a
  // frame of 0.02 seconds, 900 * 0.02 / 1800 moves the list by 0.01. Long and short lists thus
  // scroll equally fast.
  at.y = std::clamp(at.y + way * Speed * Clock::RealDelta() / room, 0.0f, 1.0f);
  scroll->SetPosition(at);
}

// ---- letting it go

void AssetCarry::Drop() {
  if (!ghost_) return;
  Mark(hovering_.Get(), false);
  DestroyNow(ghost_->node());
  ghost_ = nullptr;
  hovering_ = nullptr;
  allowed_ = false;
  // Hidden, not destroyed: the place that End still reads may be a chip in it. The next ShowBar
  // destroys it.
  if (bar_) bar_->node().SetActive(false);
  if (card_) card_->page->Stale();  // by now, another card may stand for it
  card_ = nullptr;
}

void AssetCarry::End() {
  // The list may have scrolled since the last Aim, so the place is looked up once more. The answer
  // is then copied, because Drop clears hovering_ and allowed_.
  if (ghost_) Aim();
  const Ref<QueltAssetDrop> target = hovering_;
  const bool allowed = allowed_;
  const AssetEntry carried = carried_;
  Drop();
  if (!target) return;
  if (!allowed) {
    // Only a file over the folder of another kind gets a message; other refusals, such as the
    // folder it is in, end quietly.
    if (carried.file && target->typeFolder && target->kind != static_cast<int32_t>(carried.kind)) {
      QueltToasts::ShowKeyWith(
          "assets.wrongFolder", ToastKind::Warning,
          {carried.file->item.Name(), AssetKind::Of(static_cast<Kind>(target->kind)).FolderName()});
    }
    return;
  }
  // The top and the type folders are no real folders: what goes there has an empty folder path.
  const std::string folder = target->root || target->typeFolder ? "" : target->path;
  if (!carried.file) return AssetActions::MoveFolder(carried.path, folder);
  const LibraryItem item = carried.file->item;
  if (!target->makeNew) return AssetActions::Move(item, folder).Forget();
  // The name comes later, when carried_ may hold something else, so the callback keeps its own
  // copy of the item.
  AssetActions::AskFolderName(parent(), Action<const std::string&>([item](const std::string& made) {
                                AssetActions::Move(item, made).Forget();
                              }));
}

// ---- what is seen of it

void AssetCarry::MakeGhost(QueltAssetCard& card) {
  const auto& colors = CurrentTheme().palette;
  const auto& metrics = CurrentTheme().metrics;
  Box& ghost = Factory::Rect(*this, "Carried");
  ghost.SetAnchors({0, 0}).SetPivot({0, 0}).SetSize({250, 60});
  Factory::Size(ghost).SetIgnored(true);
  Group& group = ghost.node().Add<Group>();
  group.SetAlpha(0.96f);
  group.SetBlocksHits(false);
  group.SetInteractable(false);
  Shade(ghost, metrics.radiusMedium, 6, 4, 14, 0.45f);
  Factory::Stretch(Cards::Fill(ghost, "Plate", colors.surfaceRaised, metrics.radiusMedium, 1).box());
  Cards::Plain(Factory::Outline(ghost, "Edge", ColorRole::None, metrics.radiusMedium, 2)).SetColor(colors.accent);
  Image& mat = Cards::Fill(ghost, "Thumb", colors.surfaceSunken, metrics.radiusSmall, 1);
  mat.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({8, 0}).SetSize({44, 44});
  mat.node().Add<ShapeMask>();
  if (card.hasPicture && carried_.file) {
    Box& box = Factory::Rect(mat, "Photo");
    Factory::Stretch(box);
    box.node().Add<Image>([&](Image& image) {
      image.pointerTarget = false;
      image.SetSprite(Own<Sprite>(card.picture->sprite()));
    });
  } else {
    const bool folder = carried_.mode == Mode::Folder;
    const AssetKind& kind = AssetKind::Of(carried_.kind);
    Cards::Centre(QueltIconSprites::Make(mat, "Mark", folder ? "folder" : kind.icon, 28,
                                         folder ? colors.textSecondary : kind.Colour())
                      .box());
  }
  Label& name = Line(ghost, "Name", 15, colors.textPrimary);
  QueltChatWords::Typed(&name, carried_.file ? carried_.file->item.Name() : MediaLibrary::Leaf(carried_.path));
  // The thumb ends at 8 + 44 = 52, so the name begins 10 units after it.
  name.box().Fill(62, 0, 12, 0);
  ghost_ = ghost;
}

// Offers only what Accepts would allow, and only folders at the top: a file in A, with A and B
// there, gets the folder of its kind, B and a new folder, while the folder A itself gets just B.
std::vector<AssetCarry::Target> AssetCarry::Targets() const {
  std::vector<Target> targets;
  const auto& colors = CurrentTheme().palette;
  const bool folder = !carried_.file;
  const std::string around = folder ? MediaLibrary::Parent(carried_.path) : carried_.file->item.Folder();
  if (folder && !around.empty()) {
    targets.push_back(
        {QueltLoc::Get("assets.root"), "home", colors.textSecondary, [](QueltAssetDrop& drop) { drop.root = true; }});
  } else if (!folder && !around.empty()) {
    const AssetKind& kind = AssetKind::Of(carried_.kind);
    targets.push_back({kind.FolderName(), kind.icon, kind.Colour(), [kind = carried_.kind](QueltAssetDrop& drop) {
                         drop.typeFolder = true;
                         drop.kind = static_cast<int32_t>(kind);
                       }});
  }
  for (const std::string& path : MediaLibrary::Children("")) {
    if (MediaLibrary::Same(path, around) || (folder && MediaLibrary::Same(path, carried_.path))) continue;
    targets.push_back(
        {MediaLibrary::Leaf(path), "folder", colors.textSecondary, [path](QueltAssetDrop& drop) { drop.path = path; }});
  }
  if (!folder) {
    targets.push_back({QueltLoc::Get("assets.newFolder"), "create_new_folder", colors.accent,
                       [](QueltAssetDrop& drop) { drop.makeNew = true; }});
  }
  return targets;
}

Box& AssetCarry::AddRow() {
  Box& row = Factory::Rect(*bar_, "Row");
  Factory::Row(row, 8);
  Factory::Size(row, -1, 44);
  return row;
}

void AssetCarry::ShowBar() {
  const auto& colors = CurrentTheme().palette;
  const std::vector<Target> targets = Targets();
  if (bar_) DestroyNow(bar_->node());
  bar_ = nullptr;
  if (targets.empty()) return;
  Box& bar = Factory::Rect(*this, "DropBar");
  bar.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 44});
  Factory::Size(bar).SetIgnored(true);
  const float radius = CurrentTheme().metrics.radiusLarge;
  Shade(bar, radius, 8, 4, 18, 0.5f);
  Image& plate = Cards::Fill(bar, "Plate", colors.surfaceRaised, radius, 1);
  plate.pointerTarget = true;
  Image& edge = Cards::Plain(Factory::Outline(bar, "Edge", ColorRole::None, radius, 1));
  edge.SetColor(colors.border);
  for (Image* back : {&plate, &edge}) {
    Factory::Stretch(back->box());
    Factory::Size(*back).SetIgnored(true);
  }
  Factory::Column(bar, 8, {14, 14, 12, 12});
  bar.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  bar_ = bar;
  Box* row = &AddRow();
  Label& says = Line(*row, "Says", 14, colors.textSecondary);
  says.SetText(QueltLoc::Get("assets.menu.moveTo"));
  float used = says.Preferred().x + 6;
  Factory::Size(says, used, 44);
  const float room = std::max(420.0f, node().Need<Box>().width() - 240);
  size_t rows = 1;
  for (const Target& target : targets) {
    // Made in the current row first, because its width is known only once it exists. On a page
    // 1000 wide room is 760, so with 700 used a chip of 92 + 8 moves to a new row, where used
    // starts again and becomes 100.
    Box& chip = AddTarget(*row, target);
    const float width = Layout::Preferred(chip, 0) + 8;
    if (used + width > room) {
      // rows is compared before it is raised: at 1 and 2 another row is added, at 3 the chip is
      // destroyed and the targets after it are left out.
      if (rows++ == DropRows) {
        DestroyNow(chip.node());
        break;
      }
      row = &AddRow();
      chip.node().SetParent(&row->node(), Keep::Local);
      used = 0;
    }
    used += width;
  }
  // Later children are drawn over earlier ones, so the ghost goes last to stay above the new bar.
  ghost_->node().SetIndex(static_cast<int>(node().children().size()) - 1);
}

Box& AssetCarry::AddTarget(Node& row, const Target& target) {
  const auto& colors = CurrentTheme().palette;
  const float radius = CurrentTheme().metrics.radiusMedium;
  Box& chip = Factory::Rect(row, "Target");
  Image& plate = Cards::Fill(chip, "Plate", colors.surface, radius, 1);
  plate.pointerTarget = true;
  // The clear wash, not the plate, is handed to MakeDrop: the accent then lies over the surface
  // colour, and at rest it is clear again.
  Image& wash = Cards::Fill(chip, "Wash", {0, 0, 0, 0}, radius, 1);
  Image& edge = Cards::Plain(Factory::Outline(chip, "Edge", ColorRole::None, radius, 2));
  edge.SetColor(colors.border);
  for (Image* back : {&plate, &wash, &edge}) {
    Factory::Stretch(back->box());
    Factory::Size(*back).SetIgnored(true);
  }
  Factory::Row(chip, 8, {12, 16, 0, 0});
  QueltIconSprites::Make(chip, "Mark", target.icon, 20, target.tint);
  Label& label = Line(chip, "Label", 15, colors.textPrimary);
  Cards::Weight(label, CurrentTheme().typography.medium);
  QueltChatWords::Typed(&label, target.words);
  const float width = std::min(220.0f, label.Preferred().x + 2);
  Factory::Size(label, width, 24);
  // 56 is what surrounds the label: 12 left, 20 for the icon, 8 between and 16 right. A name that
  // wants 300 gets 220, so its chip is 276 wide.
  Factory::Size(chip, width + 56, 44);
  MakeDrop(chip, wash, edge, target.fill);
  return chip;
}

}  // namespace Quelt::UI
