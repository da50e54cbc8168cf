/*
 * Keeps the panel of tiles from which things are dragged into the space. Open only notes the wish;
 * OnFrame decides whether there is room, shows or hides the canvas, and takes up a new
 * ToolsGenerator when there is one. TakeTiles then makes the names to search in, Sift turns them
 * into matching_, and the shelf fills its cells from that. names_ and matching_ both go by places
 * in ObjectsInSpawnlist, so a changed list has to pass through TakeTiles again.
 */
#include "app/making/toolbox/QueltSpawnDock.h"

#include "app/files/pictures/Davinci.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/WorkCanvas.h"
#include "app/making/toolbox/QueltSpawnDrag.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/room/QueltOnePanel.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltDefaultNames, Quelt::UI::QueltIconSprites, Quelt::UI::QueltObjectKinds, Quelt::UI::QueltThemes;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

using Kind = QueltObjectKinds::Kind;

constexpr int PictureSize = 256;  // pixels
// From the picture's height to the top of the name. The frame starts 4 below the plate's edge, so
// 5 of it are seen as a gap.
constexpr float OverName = 9;

// On the whole: shorter names have one line.
float WidestLetter() { return Quelt::UI::QueltPhoneSize::IsTablet() ? 8.4f : 10; }

// Search, chips and drawing all take a tile's kind from here, so they agree.
Kind KindOf(const ToolBoxBTN& tile) { return QueltObjectKinds::OfTool(tile.objtype); }

// What shows a tile. Cells of the shelf are filled anew with other tiles.
struct TileView final : Component {
  // Only one of `drawing` and `photo` carries a tile's picture or icon. A video without a picture
  // may use both, with its still lying over the icon.
  Ref<Image> room, drawing, photo, badge;  // room: behind the picture of a thing
  Ref<Label> name, mark;
  size_t tile = 0;
};

}  // namespace

// ---- the panel

QueltSpawnDock& QueltSpawnDock::Make() {
  if (!Instance) {
    Instance = WorkCanvas("ToolBox").node().Add<QueltSpawnDock>();
    Instance->Build();
  }
  return *Instance;
}

void QueltSpawnDock::Toggle() {
  // A press that brings the panel back from its title must not close it as well.
  if (!FoldsForThing::ComesBack(Make().node())) Make().Open(!IsOpen());
}

void QueltSpawnDock::Build() {
  canvas_ = node().Get<Canvas>();
  canvas_->SetEnabled(false);
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 16, 10, 8);
  card_ = card;
  // Asked anew each time, since the chip in the edit bar can come and go.
  card.node().Add<FoldsForThing>().hasButton = [] {
    const Box* chip = Quelt::Editing::EditBar::Find("MoreModels");
    return chip && chip->node().shown();
  };
  const bool phone = DeviceManager::IsMobile();
  if (phone) {
    // Has to be settled before the cells and tiles below are measured with it.
    if (Quelt::UI::QueltPhoneSize::IsPhone()) pictureHeight_ = PhonePictureHeight;
    BuildPhoneHead(card);
  } else {
    BuildHead(card);
    sift_ = KindFilter::Build(card);
  }
  // Both branches have made sift_ by now: on phones its field stands in the head, elsewhere above
  // the chips.
  sift_->Changed.Listen(this, &QueltSpawnDock::Search);
  nothing_ = CreatorUI::EmptyState(card, "search", "toolbox.none", "toolbox.none.line", 220).node();
  CreatorUI::Button(*nothing_, "creator.tools.title", ButtonVariant::Secondary, "apps",
                    Action<>(&Quelt::Creator::QueltEditRail::ToggleLauncher), ControlSize::Small);
  CreatorShelf::Cells cells =
      phone ? CreatorShelf::Cells{.size = {TileWidth, pictureHeight_ + BelowOnPhone}, .columns = 2}
            : CreatorShelf::Cells{.size = {SmallTileWidth, pictureHeight_ + BesidePicture}, .columns = 3};
  // What a row can save when its names need one line: half of the room for the name. With 49 under
  // the picture that would be (49 - 9) / 2 = 20.
  cells.spare = (cells.size.y - pictureHeight_ - OverName) / 2;
  // An estimate by count of letters, not a measurement. At a width of 120 and 10 for a letter, 11
  // letters pass as one line and 12 don't; on a tablet, with 8.4, 14 still pass.
  cells.isLow = [this, letter = WidestLetter()](size_t item, float width) {
    const std::string name = QueltDefaultNames::Show(box_->ObjectsInSpawnlist[matching_[item]].name);
    return static_cast<float>(Text::Length(name)) < width / letter;
  };
  shelf_ = CreatorShelf::Build(
      card, "Shelf", cells, [this](Node& shelf) -> Node& { return BuildTile(shelf); },
      [this](Node& cell, size_t item) { FillTile(cell, item); });
  Factory::Size(*shelf_, -1, 120, 1, 1);
  if (!phone) BuildMine(card);
  // Names are shown and searched in the language in use, so a new language needs new names_.
  // Before the first box_ there is nothing to take.
  QueltLoc::Changed().Listen(this, [this] {
    if (box_) TakeTiles();
  });
}

void QueltSpawnDock::BuildHead(Node& card) {
  Box& head = CreatorUI::Row(card, "Head", 8, 44);
  head.node().Get<RowLayout>()->SetPadding({0, 2, 0, 0});
  Label& title = CreatorUI::Label(head, "toolbox.title", TextRole::Subheading);
  title.SetWrap(false);
  count_ = CreatorUI::Words(head, "", TextRole::BodySmall, ColorRole::TextMuted);
  CreatorUI::Spring(head);
  CreatorUI::IconButton(head, "CloseMenu", "close", "common.close", {this, [this] { Open(false); }}, ControlSize::Small,
                        ButtonVariant::Ghost);
}

// One row for all that isn't a thing: two rows of things fit below.
void QueltSpawnDock::BuildPhoneHead(Node& card) {
  Box& head = CreatorUI::Row(card, "Head", 6, 44);
  sift_ = KindFilter::Build(card, &head.node());
  Factory::FillWidth(*head.node().Child("Search"));
  mine_ = CreatorUI::IconButton(head, "Mine", "folder", "toolbox.mine", Action<>([] { ShowObjectsMenu.Get()(); }),
                                ControlSize::Small, ButtonVariant::Secondary)
              .node();
  CreatorUI::IconButton(head, "CloseMenu", "close", "common.close", {this, [this] { Open(false); }}, ControlSize::Small,
                        ButtonVariant::Ghost);
}

void QueltSpawnDock::BuildMine(Node& card) {
  QueltButton& mine = CreatorUI::Button(card, "toolbox.mine", ButtonVariant::Secondary, "folder",
                                        Action<>([] { ShowObjectsMenu.Get()(); }), ControlSize::Small);
  mine.node().name = "Mine";
  Factory::FillWidth(mine);
  Factory::Size(mine, -1, 34);
  mine_ = mine.node();
}

void QueltSpawnDock::Open(bool open) {
  // Stays set while something else covers the panel, so that it comes back by itself when there is
  // room again.
  wanted_ = open;
  if (!open) sift_->Clear();  // who comes back looks for something else
  // Both have to give way before OnFrame, which would otherwise find no room and leave the panel
  // hidden.
  if (open && GivesWay()) QueltInspectorTabs::letGo.Get()();
  if (open) QueltOnePanel::Close(QueltOnePanel::Right);
  // Tells OnFrame that somebody asked for the panel right now. It holds for this one call, so a
  // panel that comes back by itself later may arrive folded.
  asked_ = open;
  OnFrame();
  asked_ = false;
}

// A phone has room for one panel.
bool QueltSpawnDock::GivesWay() { return DeviceManager::IsMobile() && QueltInspectorTabs::Selected(); }

// It comes with editing, and stays closed once it was closed.
void QueltSpawnDock::OnFrame() {
  const bool room = !(*Covered)() && !QueltOnePanel::AnyOpen(QueltOnePanel::Right) && !GivesWay();
  const bool shown = wanted_ && room && EditMode::IsOn() && ToolsGenerator::Instance;
  // Placed before the canvas is switched on, so it doesn't appear in an old place first.
  if (shown) RightEdge::Place(*card_, Width, shelf_->node());
  // What follows happens only when the panel comes or goes, not in each frame.
  if (shown != canvas_->enabled()) {
    canvas_->SetEnabled(shown);
    if (shown) {
      (*ToolboxTiles::Wanted)();
      mine_->SetActive(bool(*ShowObjectsMenu));
      CreatorUI::Arrive(&node());
      // When it comes by itself while a thing is selected, it folds to its title and leaves the
      // room to that thing.
      if (!asked_ && QueltInspectorTabs::Selected()) card_->node().Get<FoldsForThing>()->Fold(true);
    } else {
      CreatorUI::LetGoOfKeyboard(node());
      // Only the end of editing clears the search here. If the panel was just covered for a while,
      // the words are still there afterwards.
      if (!EditMode::IsOn()) sift_->Clear();
    }
  }
  // box_ is set before listening, so each generator is listened to once and its tiles are taken at
  // once. A hidden panel waits with that until it is shown.
  if (!shown || box_ == ToolsGenerator::Instance.Get()) return;
  box_ = ToolsGenerator::Instance.Get();
  box_->TilesChanged.Listen(this, &QueltSpawnDock::TakeTiles);
  TakeTiles();
}

// ---- which tiles

// An old search would hide what was just put there, at the end of many tiles.
void QueltSpawnDock::ShowNew(std::string_view link) {
  if (!box_ || !sift_) return;
  // matching_ may be older than the list, for tiles can go before it is sifted again; hence the
  // check of each place.
  const auto find = [&] {
    return std::ranges::find_if(matching_, [&](size_t i) {
      return i < box_->ObjectsInSpawnlist.size() && box_->ObjectsInSpawnlist[i].link == link;
    });
  };
  // The filter is left alone when the tile is already among those shown. Otherwise words and kind
  // both go, and the second find() looks in what Search has made of matching_ since.
  if (find() == matching_.end()) {
    sift_->Clear();
    if (sift_->only()) sift_->Choose({});
  }
  const auto tile = find();
  // A closed panel has nothing to scroll, but its filter is already cleared for the next time.
  if (tile == matching_.end() || !canvas_->enabled()) return;
  shelf_->Refresh();  // now it has room for it
  shelf_->ScrollTo(static_cast<size_t>(tile - matching_.begin()));
}

void QueltSpawnDock::TakeTiles() {
  // One name for each tile, in the same order, so that names_[i] belongs to ObjectsInSpawnlist[i].
  // Sift counts by names_ and relies on that.
  names_.clear();
  std::vector<Kind> kinds;
  for (const ToolBoxBTN& tile : box_->ObjectsInSpawnlist) {
    std::string name = QueltDefaultNames::Show(tile.name);
    // There is a board named "Sign" as well, but who wants to write one wants this.
    if (tile.objtype == ToolBoxBTN::mytext) name += " " + QueltLoc::Get("toolbox.textIsAlso");
    // Folded here, because Fitting compares without folding the names itself.
    names_.push_back(Text::Folded(name));
    if (std::ranges::find(kinds, KindOf(tile)) == kinds.end()) kinds.push_back(KindOf(tile));
  }
  sift_->Offer(kinds);
  Sift();
}

void QueltSpawnDock::Search() {
  // Other tiles stand there after a search, so the old place in the list means nothing. TakeTiles
  // calls Sift alone and doesn't jump to the top.
  shelf_->ScrollTo(0);
  Sift();
}

void QueltSpawnDock::Sift() {
  if (!box_) return;
  // Tiles that show up only when searched for. Fitting takes them as `rare`, so when they are all
  // that was found by name, it goes on to other words for the same thing.
  const auto isOnlyFound = [this](size_t i) {
    const ToolboxTiles::Tile* own = ToolboxTiles::Of(box_->ObjectsInSpawnlist[i]);
    return own && own->isOnlyFound;
  };
  const auto look = [this](size_t i) {
    return std::pair(KindOf(box_->ObjectsInSpawnlist[i]), std::string_view(names_[i]));
  };
  matching_ = sift_->Fitting(names_.size(), look, isOnlyFound);
  // With no words each name fits, these too, so they are taken out again.
  if (!sift_->HasWords()) std::erase_if(matching_, isOnlyFound);
  // What already stands in the space goes with it.
  std::ranges::stable_partition(matching_, [this](size_t i) {
    const ToolBoxBTN& tile = box_->ObjectsInSpawnlist[i];
    return tile.objtype == ToolBoxBTN::myobject && !tile.link.empty() && tile.builtinIndex < 0;
  });
  nothing_->SetActive(matching_.empty());
  shelf_->node().SetActive(!matching_.empty());
  shelf_->Show(matching_.size());
  // There is no count on phones, where the head has no room for it.
  if (count_) count_->SetText(std::to_string(matching_.size()));
}

// ---- a tile

Node& QueltSpawnDock::BuildTile(Node& shelf) {
  Image& plate = Factory::Panel(shelf, "Tile", ColorRole::Transparent, 10);  // until the pointer is there
  TileView& view = plate.node().Add<TileView>();
  // Hangs from the top edge of the plate, pictureHeight_ high and 4 away from the top and the
  // sides. It takes no pointer, so that the plate below gets it for the whole tile.
  Image& frame = Factory::Panel(plate, "Frame", ColorRole::Surface, 8);
  frame.box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({4, -4 - pictureHeight_})
      .SetOffsetMax({-4, -4});
  frame.pointerTarget = false;
  frame.node().Add<ClipBox>();
  view.room = Factory::Panel(frame, "Room", ColorRole::SurfaceSunken, 8);
  view.room->pointerTarget = false;
  Factory::Stretch(view.room->box());
  LitStage::Paint(*view.room, 8, LitStage::UnderThings);
  // The photo is added second and so lies over the drawing. It fills the frame to its edges, while
  // the drawing keeps a margin.
  for (auto [picture, margin] : {std::pair(&view.drawing, 10.0f), {&view.photo, 0.0f}}) {
    Box& box = Factory::Rect(frame, margin > 0 ? "Drawing" : "Photo");
    box.Fill(margin);
    *picture = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  }
  view.drawing->SetKeepsAspect(true);
  view.photo->node().Add<Quelt::UI::QueltThumbFill>();

  view.name = CreatorUI::Words(plate, "", TextRole::BodySmall);
  view.name->SetAlign(AlignX::Center, AlignY::Top).SetOverflow(Overflow::Ellipsis);
  view.name->box().Fill(2, 0, 2, pictureHeight_ + OverName);  // a long word needs it all

  Image& badge = Factory::Panel(plate, "Kind", ColorRole::Background, 6);
  badge.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({12, -12}).SetSize({22, 22});
  badge.pointerTarget = false;
  view.badge = badge;
  view.mark = Factory::Icon(badge, "Mark", 0xE53B, 12);
  Factory::Stretch(view.mark->box());

  Quelt::UI::QueltCardFeel::On(plate, &plate, nullptr);
  Quelt::UI::QueltTooltipTarget::Explain(&plate, "toolbox.hint");
  plate.node().Add<::Button>([&](::Button& made) {
    made.target = plate;
    made.tinted = false;
  });
  // Asked when a drag begins, so it offers the tile that the cell shows by then. The list may have
  // become shorter, hence the check. The offer points at the tile in the list and not at a copy.
  plate.node().Add<QueltSpawnDrag>().offered = [this, &view]() -> QueltSpawnDrag::Offer {
    if (!box_ || view.tile >= box_->ObjectsInSpawnlist.size()) return {};
    // Takes the picture that is already on the tile; without a texture the offer goes without one.
    const Image& shown = view.photo->enabled() ? *view.photo : *view.drawing;
    const bool picture = shown.sprite() && shown.sprite()->texture();
    return {&box_->ObjectsInSpawnlist[view.tile], picture ? shown.sprite() : nullptr};
  };
  return plate;
}

void QueltSpawnDock::FillTile(Node& cell, size_t item) {
  if (!box_) return;  // its room was left while the list still glides
  auto& view = *cell.Get<TileView>();
  // Kept for the drag, which knows the cell but not its item.
  view.tile = matching_[item];
  const ToolBoxBTN& tile = box_->ObjectsInSpawnlist[view.tile];
  const Kind kind = KindOf(tile);
  cell.name = tile.name;
  view.name->SetText(QueltDefaultNames::Show(tile.name));
  const Color colour = QueltObjectKinds::Colour(kind, QueltThemes::Current());
  view.mark->SetText(QueltObjectKinds::Glyph(kind));
  view.mark->SetColor(colour);

  const bool photo = kind == Kind::Image || kind == Kind::Video;
  const bool pictured = !tile.imageLink.empty() && !QueltObjectKinds::NotAPicture(tile.imageLink);
  // A picture for an image or a video fills the tile as a photo. Things, and whatever has no
  // picture, use the drawing.
  Image& picture = photo && pictured ? *view.photo : *view.drawing;
  Image& other = &picture == view.photo.Get() ? *view.drawing : *view.photo;
  // The cell may still carry the picture of its former tile, so the image that isn't used now is
  // let go and switched off.
  Davinci::release(other);
  other.SetEnabled(false);
  const bool still = kind == Kind::Video && !pictured;  // over its icon, once it is there
  // Emptied first, or a video would show the still of the tile that was here before.
  view.photo->SetSprite(nullptr);
  (*ShowStill)(still ? tile.link : "", *view.photo);
  if (!photo) picture.box().Fill(pictured ? 3 : 8);
  const ToolboxTiles::Tile* own = ToolboxTiles::Of(tile);
  // Only the picture of a thing gets the lit room behind it; photos cover the frame, and icons do
  // without.
  view.room->SetEnabled(pictured && !photo);
  view.badge->node().SetActive(pictured && kind != Kind::Model);  // the others show what they are
  // Runs at once or much later, when loading has failed. So icon and colour are copied into it,
  // and it switches off the room that was meant for a picture. A tile's own icon goes before that
  // of its kind.
  auto draw = [&picture, &view, colour, icon = own ? own->icon : std::string(QueltObjectKinds::Art(kind))] {
    view.room->SetEnabled(false);
    QueltIconSprites::Set(&picture, icon);
    picture.SetColor(colour);
    picture.SetEnabled(true);
  };
  if (!pictured) {
    // Ends what the cell had from its former tile before the icon is drawn.
    Davinci::release(picture);
    return draw();
  }
  // Without its picture it would be a white plate.
  picture.SetEnabled(false);
  // An icon drawn here earlier has left its colour, which would tint the picture.
  picture.SetColor({1, 1, 1, 1});
  // The image stays off until the picture is there. If loading fails, the icon takes its place.
  Davinci::get()
      ->load(tile.imageLink)
      .into(picture)
      .asThumbnail(PictureSize)
      .setFadeTime(0)
      .withLoadedAction({&picture, [&picture] { picture.SetEnabled(true); }})
      .withErrorAction(Action<const std::string&>(&picture, [draw](const std::string&) { draw(); }))
      .start();
}
