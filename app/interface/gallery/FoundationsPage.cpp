/*
 * Builds a gallery page of colours, type, icons and shapes, each in a section of its own on the
 * given sheet. The tables at the top drive the loops, so another colour, text style or icon needs
 * just one more entry there. Styles and icon colours are read from the current theme while the
 * page is built; panels and texts are given roles instead.
 */
#include "app/interface/gallery/Pages.h"
#include "app/interface/gallery/Specimens.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "base/Numbers.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// Each name serves twice, for the cell's node and as the words below the swatch. Cells are added
// in this order.
constexpr std::pair<std::string_view, ColorRole> Colors[] = {
    {"Background", ColorRole::Background},       {"Surface", ColorRole::Surface},
    {"SurfaceRaised", ColorRole::SurfaceRaised}, {"SurfaceSunken", ColorRole::SurfaceSunken},
    {"Border", ColorRole::Border},               {"BorderStrong", ColorRole::BorderStrong},
    {"Disabled", ColorRole::Disabled},           {"Overlay", ColorRole::Overlay},
    {"TextPrimary", ColorRole::TextPrimary},     {"TextSecondary", ColorRole::TextSecondary},
    {"TextMuted", ColorRole::TextMuted},         {"TextOnAccent", ColorRole::TextOnAccent},
    {"Accent", ColorRole::Accent},               {"AccentHover", ColorRole::AccentHover},
    {"AccentPressed", ColorRole::AccentPressed}, {"AccentSoft", ColorRole::AccentSoft},
    {"Success", ColorRole::Success},             {"Warning", ColorRole::Warning},
    {"Danger", ColorRole::Danger},               {"Info", ColorRole::Info}};

// The name is shown beside the sample, together with the size and font that the theme gives this
// role.
constexpr std::pair<std::string_view, TextRole> Texts[] = {
    {"Display", TextRole::Display}, {"Title", TextRole::Title},            {"Heading", TextRole::Heading},
    {"Subheading", TextRole::Subheading}, {"BodyStrong", TextRole::BodyStrong}, {"Button", TextRole::Button},
    {"Body", TextRole::Body},       {"Label", TextRole::Label},            {"BodySmall", TextRole::BodySmall},
    {"Caption", TextRole::Caption}, {"Overline", TextRole::Overline}};

// These go to QueltIconSprites as they stand, so they must be spelled as they are known there.
constexpr std::string_view Icons[] = {
    "home",   "search",     "add",  "edit",   "delete",   "share",   "download", "upload",     "folder", "image",     "movie",
    "mic",    "volume_up",  "groups", "person", "settings", "info",  "lock",     "visibility", "undo",   "redo",      "save",
    "check_circle", "error", "quiz", "science", "lightbulb", "map", "menu_book", "timer", "star", "star_fill", "flag"};

// Gives back the layout, not the node, so that a caller can go on setting it; those who fill the
// grid take its node().
GridLayout& Grid(Node& parent, Vector2 cell, Vector2 spacing) {
  Node& grid = Factory::Rect(parent, "Grid");
  return grid.Add<GridLayout>().SetCell(cell).SetSpacing(spacing);
}

}  // namespace

void Foundations(Node& sheet) {
  // Of the 82 in height, the swatch takes 56 and the gap 6, which leaves 20 for the name.
  Node& colors = Grid(Specimens::Section(sheet, "colours"), {132, 82}, {14, 14}).node();
  for (const auto& [name, role] : Colors) {
    Node& cell = Factory::Rect(colors, std::string(name));
    Factory::Column(cell, 6);
    Image& swatch = Factory::Panel(cell, "Swatch", role, 10);
    // The same radius as the swatch, or the line would leave its corners. It keeps colours visible
    // that are close to the sheet's own.
    Factory::Outline(swatch, "Edge", ColorRole::Border, 10);
    Factory::Size(swatch, -1, 56);
    Specimens::Literal(cell, name);
  }

  Node& texts = Specimens::Section(sheet, "type");
  // Needs a current theme: the type samples take their styles from it, and the icons further down
  // their colours.
  const QueltTheme* theme = QueltThemes::Current();
  for (const auto& [name, role] : Texts) {
    Node& row = Specimens::Row(texts, 24);
    Label& sample = Factory::Text(row, std::string(name), role, "gallery.type.sample", "", Align::MiddleLeft);
    // The sample stays on one line and is cut short with dots, so that a large style can't push
    // its size and font out of the row.
    sample.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(sample, 0, -1, 1);
    auto style = theme->Resolve(role);
    Specimens::Literal(row, std::string(name) + "  " + Numbers::Format(style.size, "0.#") + "  " + style.font->name(), TextRole::Caption, Align::MiddleRight);
  }

  Node& icons = Specimens::Section(sheet, "icons");
  Node& grid = Grid(icons, {48, 48}, {14, 8}).node();
  for (std::string_view icon : Icons) {
    Node& cell = Factory::Rect(grid, std::string(icon));
    // Centres the icon of 24 in its cell of 48.
    Factory::Row(cell, 0, {}, Align::MiddleCenter);
    QueltIconSprites::Make(cell, "Icon", icon, 24, theme->palette.textSecondary);
  }
  Node& sizes = Specimens::Row(icons, 24);
  // One icon at six sizes, to compare how its lines hold up from small to large.
  for (float size : {16.0f, 20.0f, 24.0f, 32.0f, 48.0f, 64.0f}) QueltIconSprites::Make(sizes, "Icon", "view_in_ar", size, theme->palette.accent);

  Node& shapes = Specimens::Row(Specimens::Section(sheet, "shapes"), 32);
  // Returns the image so that the outlines below can still change it. The panel's own radius of 0
  // doesn't matter, since its sprite is replaced at once.
  auto shape = [&](std::string_view name, const Own<Sprite>& sprite, Image::Mode mode, ColorRole role) -> Image& {
    Node& cell = Factory::Rect(shapes, std::string(name));
    Factory::Column(cell, 8, {}, Align::UpperCenter).SetExpand(false, false);
    Image& image = Factory::Panel(cell, "Shape", role, 0);
    image.SetSprite(sprite).SetMode(mode);
    Factory::Size(image, 96, 96);
    Specimens::Literal(cell, name, TextRole::Caption, Align::MiddleCenter);
    return image;
  };
  // Sliced keeps the corners at their radius while the rest stretches to 96; a circle has no
  // straight part to stretch and is scaled as a whole.
  constexpr auto Sliced = Image::Mode::Sliced, Whole = Image::Mode::Whole;
  shape("6", QueltSprites::Rounded(6), Sliced, ColorRole::SurfaceRaised);
  shape("10", QueltSprites::Rounded(10), Sliced, ColorRole::SurfaceRaised);
  shape("16", QueltSprites::Rounded(16), Sliced, ColorRole::SurfaceRaised);
  // The name gives radius and line width. Without its centre, only the line is drawn.
  shape("10 / 1", QueltSprites::RoundedOutline(10, 1), Sliced, ColorRole::BorderStrong).SetFillsCenter(false);
  shape("16 / 2", QueltSprites::RoundedOutline(16, 2), Sliced, ColorRole::Accent).SetFillsCenter(false);
  shape("Circle", QueltSprites::Circle(64), Whole, ColorRole::Accent);
  shape("SoftCircle", QueltSprites::SoftCircle(64), Whole, ColorRole::Accent);
}

}  // namespace Quelt::UI::Pages
