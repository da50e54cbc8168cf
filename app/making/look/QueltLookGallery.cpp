/*
 * Builds a grid of captioned tiles and tells its user which one was clicked. A click marks
 * nothing: the user applies the choice and then calls Choose with the key now in force.
 */
#include "app/making/look/QueltLookGallery.h"

#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/panels/CardGround.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltLookGallery& QueltLookGallery::Build(Node& parent, const std::vector<Entry>& entries, Size size,
                                          Action<const std::string&> picked) {
  constexpr float Radius = 8, Caption = 18, Around = 3;
  Box& grid = CreatorUI::Grid(parent, "Choices", size.cell, 6);
  // The pictures stand in line with what is above and below them. The frame of the chosen one reaches beyond that.
  grid.node().Get<GridLayout>()->SetPadding({-Around, -Around, 0, 0});
  QueltLookGallery& gallery = grid.node().Add<QueltLookGallery>();
  for (const Entry& entry : entries) {
    // The outer corner is 8 + 3 = 11, so it runs parallel to the picture's corner of 8, 3 further
    // in.
    Image& cell = Factory::Panel(grid, entry.key, ColorRole::Surface, Radius + Around);
    cell.pointerTarget = false;
    Factory::Column(cell, 0, {Around, Around, Around, 0});
    gallery.tiles_.emplace_back(entry.key, Ref<Node>(cell.node()));
    Image& picture = Factory::Panel(cell, "Picture", ColorRole::SurfaceSunken, Radius);
    Factory::Size(picture, -1, size.picture, 1);
    picture.node().Add<ShapeMask>();
    Label& name = CreatorUI::Label(cell, entry.labelKey, TextRole::Caption, ColorRole::TextSecondary);
    name.SetAlign(AlignX::Center, AlignY::Middle).SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(name, -1, Caption, 1);
    // The key is copied into the listener, since entry belongs to the caller's list, which may be
    // gone by the time of a click.
    picture.node()
        .Add<::Button>([&](::Button& made) {
          made.target = picture;
          made.tinted = false;
        })
        .clicked.Listen(Action<>(&gallery, [picked, key = entry.key] { picked(key); }));
    if (!entry.thumb.empty()) UI::QueltThumbFill::Show(picture.node(), entry.thumb).Forget();
  }
  return gallery;
}

void QueltLookGallery::Choose(std::string_view key) {
  for (const auto& [own, tile] : tiles_) {
    if (!tile) continue;
    // Each tile is set, marked or not, which also clears the mark of the one chosen before.
    const bool chosen = own == key;
    ShowChosen(*tile, chosen);
    tile->Below<UI::QueltThemedText>()->SetColor(chosen ? ColorRole::TextPrimary : ColorRole::TextSecondary);
  }
}

}  // namespace Quelt::Creator
