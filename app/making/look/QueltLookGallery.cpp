#include "app/making/look/QueltLookGallery.h"

#include "app/interface/cards/QueltThumbFill.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltLookGallery& QueltLookGallery::Build(Node& parent, const std::vector<Entry>& entries, Size size,
                                          Action<const std::string&> picked) {
  constexpr float Radius = 8, Caption = 18;
  Box& grid = CreatorUI::Grid(parent, "Choices", size.cell, 6);
  QueltLookGallery& gallery = grid.node().Add<QueltLookGallery>();
  for (const Entry& entry : entries) {
    Box& cell = CreatorUI::Column(grid, entry.key, 3);
    Image& picture = Factory::Panel(cell, "Picture", ColorRole::SurfaceSunken, Radius);
    Factory::Size(picture, -1, size.picture, 1);
    picture.node().Add<ShapeMask>();
    Image& ring = Factory::Outline(picture, "Ring", ColorRole::Accent, Radius, 2);
    ring.pointerTarget = false;
    ring.node().SetActive(false);
    gallery.rings_.emplace_back(entry.key, Ref<Node>(ring.node()));
    Label& name = CreatorUI::Label(cell, entry.labelKey, TextRole::Caption, ColorRole::TextSecondary);
    name.SetAlign(AlignX::Center, AlignY::Middle).SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(name, -1, Caption, 1);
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
  for (const auto& [own, ring] : rings_) {
    if (!ring) continue;
    const bool chosen = own == key;
    ring->SetActive(chosen);
    // On a picture of water, the ring alone is hardly seen.
    auto* name = ring->parent()->parent()->Below<UI::QueltThemedText>();
    name->SetColor(chosen ? ColorRole::Accent : ColorRole::TextSecondary);
  }
}

}  // namespace Quelt::Creator
