/*
 * Turns icon names into sprites and puts them on images. Sprites that were found are kept by name
 * for the rest of the run, and an image whose icon is missing gets a blank sprite in its place.
 * Text that used to show an icon as a single glyph can be matched to a name through a fixed table.
 */
#include "app/interface/kit/QueltIconSprites.h"

#include <array>
#include <map>

#include "app/interface/kit/QueltUIFactory.h"
#include "base/PerRun.h"
#include "base/Text.h"

namespace Quelt::UI {

namespace {
// The transparent comparison lets Get look up a string_view without making a string first.
PerRun<std::map<std::string, Own<Sprite>, std::less<>>> loaded;

// The size is part of the type and has to grow with the list: an entry too many doesn't compile,
// and a size too large leaves blank pairs at the end.
constexpr std::array<std::pair<char32_t, std::string_view>, 31> Glyphs{{
    {0xE8F4, "visibility"},
    {0xF090, "download"},
    {0xE145, "add"},
    {0xE80B, "public"},
    {0xE51C, "dark_mode"},
    {0xE92E, "delete"},
    {0xF097, "edit"},
    {0xE2C7, "folder"},
    {0xE2C3, "cloud_upload"},
    {0xEF7A, "search"},
    {0xE5CD, "close"},
    {0xE5CC, "chevron_right"},
    {0xE5D4, "more_vert"},
    {0xE9B2, "home"},
    {0xE668, "check"},
    {0xF0BE, "check_circle"},
    {0xE5D5, "refresh"},
    {0xF8B6, "error"},
    {0xE3F4, "image"},
    {0xE404, "movie"},
    {0xE405, "music_note"},
    {0xE873, "description"},
    {0xEFC9, "view_in_ar"},
    {0xE5C3, "apps"},
    {0xE9B0, "grid_view"},
    {0xE5C4, "arrow_back"},
    {0xE89E, "open_in_new"},
    {0xE2C1, "cloud_off"},
    {0xE037, "play_arrow"},
    {0xE034, "pause"},
    {0xE3B4, "center_focus_strong"},
}};

// A picture without a sprite would fill its box: this one shows nothing.
Own<Sprite> OrNothing(Own<Sprite> icon) {
  if (!icon) {
    icon = ::Make<Sprite>(ShapeOf{}, Vector2{24, 24});
    // The sprite is made from a shape, which is then dropped for an icon that is a mere space. So
    // the image has a sprite, but nothing to draw.
    icon->shape.reset();
    icon->icon = " ";
  }
  return icon;
}
}  // namespace

Own<Sprite> QueltIconSprites::Get(std::string_view name) {
  // No name is a valid way to ask for no icon, so it gives none without a warning.
  if (name.empty()) return nullptr;
  auto found = loaded->find(name);
  if (found != loaded->end()) return found->second;
  Own<Sprite> icon = Sprite::Icon(name);
  if (!icon) {
    Log::Warning("[QueltIconSprites] No icon image called '" + std::string(name) + "'.");
    // A failure isn't stored: the next call for this name tries again and logs again.
    return nullptr;
  }
  return loaded->emplace(name, icon).first->second;
}

Image& QueltIconSprites::Make(Node& parent, std::string objectName, std::string_view icon, float size,
                              const Color& color) {
  Box& box = QueltUIFactory::Rect(parent, std::move(objectName));
  box.SetSize({size, size});
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  image.SetSprite(OrNothing(Get(icon))).SetKeepsAspect(true).SetColor(color);
  QueltUIFactory::Size(box.node(), size, size, 0, 0);
  return image;
}

void QueltIconSprites::Set(Image* image, std::string_view icon) {
  if (image) image->SetSprite(OrNothing(Get(icon)));
}

std::string_view QueltIconSprites::ForGlyph(std::string_view glyph) {
  size_t at = 0;
  // Read moves the position past the letter it takes. Below, that position must be the end of the
  // text, so a glyph followed by anything else has no name. An empty text gives code 0, which
  // isn't in the table.
  char32_t letter = glyph.empty() ? 0 : Text::Read(glyph, at);
  for (const auto& [code, name] : Glyphs) {
    if (code == letter && at == glyph.size()) return name;
  }
  return {};
}

}  // namespace Quelt::UI
