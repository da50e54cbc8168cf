/*
 * Shows catalogue cards in five kinds, and below them a grid of placeholders for cards still
 * loading. Cards builds every card the same way, and Dress then turns parts on or off according to
 * the matching row of Items. The entrance animation hangs on the grid as a component, so a button
 * in the heading can play it.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSkeleton.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;
using Cards_ = QueltCardFactory;

namespace {

// Picture, Chosen and Download show a landscape, Plain a large icon, Folder its own art.
enum class Kind { Picture, Chosen, Download, Plain, Folder };

// The row number also picks the landscape in Dress, so moving a row changes its picture.
constexpr struct {
  Kind kind;
  std::string_view title, status, mark, icon;
} Items[] = {{Kind::Picture, "card.garden", "card.ready", "download_done", "image"},
             {Kind::Chosen, "card.lights", "card.onShelf", "check_circle", "view_in_ar"},
             {Kind::Download, "card.crossing", "card.loading", "download", "movie"},
             {Kind::Plain, "card.long", "card.ready", "download_done", "description"},
             {Kind::Folder, "card.folder", "card.files", "", "folder"}};

void Show(Image& part, bool shown) { part.node().SetActive(shown); }

void Dress(QueltCardView& card, size_t index) {
  const auto& item = Items[index];
  bool folder = item.kind == Kind::Folder, pictured = !folder && item.kind != Kind::Plain;
  Show(*card.picture, pictured);
  if (pictured) card.picture->SetSprite(Specimens::Landscape(static_cast<int>(index)));
  Show(*card.art, item.kind == Kind::Plain);
  // Names are built from one stem: movie gives movie_lg for the art and movie_fill for the badge.
  QueltIconSprites::Set(card.art.Get(), std::string(item.icon) + "_lg");
  QueltIconSprites::Set(card.badgeMark.Get(), std::string(item.icon) + "_fill");
  // The parent is switched off, so whatever surrounds the badge goes with it.
  card.badge->node().parent()->SetActive(!folder);
  Show(*card.folderArt, folder);
  Show(*card.folderMark, false);
  card.track->node().SetActive(item.kind == Kind::Download);
  card.trackFill->box().SetSize(0, 140);
  Show(*card.flag, item.kind == Kind::Chosen);
  // Neither a folder nor a card already chosen offers the add button.
  card.add->node().SetActive(!folder && item.kind != Kind::Chosen);
  Show(*card.statusMark, !item.mark.empty());
  QueltIconSprites::Set(card.statusMark.Get(), item.mark);
  LocalizedText::Say(card.title.Get(), Specimens::Key(item.title));
  LocalizedText::Say(card.status.Get(), Specimens::Key(item.status));
}

// Gives the button a component to call; node() is the grid that holds the cards.
struct Entrance final : Component {
  void Play() { QueltStagger::Play(&node(), 12, 0.05f); }
};

GridLayout& Grid(Node& parent) {
  Node& grid = Factory::Rect(parent, "Grid");
  return grid.Add<GridLayout>().SetCell({Cards_::CellWidth, Cards_::CellHeight}).SetSpacing({20, 24});
}

}  // namespace

void Cards(Node& sheet) {
  Node& catalogue = Specimens::Section(sheet, "catalogue", false);
  Node& head = Specimens::Row(catalogue);
  Factory::Size(Specimens::Caption(head, "catalogue.about"), -1, -1, 1);
  Node& grid = Grid(catalogue).node();
  Entrance& entrance = grid.Add<Entrance>();
  Specimens::Try(head, "card.entrance", {&entrance, &Entrance::Play});
  for (size_t i = 0; i < std::size(Items); ++i) {
    QueltCardView& card = *Cards_::Build(grid, QueltThemes::Current(), 1, "gallery.add", "gallery.more");
    Dress(card, i);
    QueltCardFeel::On(card, card.plate.Get(), nullptr);
  }
  Node& waiting = Specimens::Section(sheet, "cardsWaiting", false);
  QueltSkeleton::Show(&Grid(waiting).node(), 4, QueltSkeleton::Shape::Card);
}

}  // namespace Quelt::UI::Pages
