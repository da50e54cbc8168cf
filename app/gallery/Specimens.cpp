/*
 * Builds the recurring pieces of the gallery's pages, so that a page only says what it shows. Most
 * functions add a node to the given parent and return the one to be filled next, or the control
 * itself, so that calls can be nested. Short names become text keys through Key. Landscape stands
 * apart: it computes a picture pixel by pixel and needs no file.
 */
#include "app/gallery/Specimens.h"

#include <cmath>

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltSprites.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"

namespace Quelt::UI::Specimens {

using Factory = QueltUIFactory;

// Key("files.one") gives "gallery.files.one".
std::string Key(std::string_view name) { return "gallery." + std::string(name); }

// Returns the node that takes the content: the plate if there is a card, otherwise the section
// itself, right below its heading.
Node& Section(Node& sheet, std::string_view key, bool card) {
  Node& section = Factory::Rect(sheet, "Section " + std::string(key));
  Factory::Column(section, 12);
  Factory::Text(section, "Heading", TextRole::Overline, Key(key)).SetUpperCase(true);
  if (!card) return section;
  Image& plate = Factory::Panel(section, "Card", ColorRole::Surface, 16);
  Factory::Column(plate, 20, {24, 24, 24, 24});
  Factory::Size(plate, -1, -1, -1, 1);  // as high as its neighbour
  return plate;
}

Node& Row(Node& parent, float spacing, Align align) {
  Node& row = Factory::Rect(parent, "Row");
  Factory::Row(row, spacing, {}, align);
  return row;
}

Node& Column(Node& parent, float width, float spacing) {
  Node& column = Factory::Rect(parent, "Column");
  Factory::Column(column, spacing);
  // A negative width stands for a base of 0 and a share of 1, so several such columns divide the
  // free width among them.
  width < 0 ? Factory::Size(column, 0, -1, 1) : Factory::Size(column, width);
  return column;
}

Node& Columns(Node& parent) {
  Node& row = Row(parent, 32, Align::UpperLeft);
  // Columns keep their own widths but get the full height of the row, which lets cards side by
  // side end level.
  row.Get<RowLayout>()->SetExpand(false, true);
  return row;
}

Label& Caption(Node& parent, std::string_view key, Align align) {
  Label& label = Factory::Text(parent, "Caption", TextRole::BodySmall, Key(key), "", align);
  label.SetWrap(true);
  return label;
}

// Shows the text as it is, without a key, and on one line.
Label& Literal(Node& parent, std::string_view text, TextRole role, Align align) {
  Label& label = Factory::Text(parent, "Literal", role, "", text, align);
  label.SetWrap(false);
  label.node().Get<QueltThemedText>()->SetColor(role == TextRole::Body ? ColorRole::TextPrimary
                                                                       : ColorRole::TextSecondary);
  return label;
}

QueltButton& Try(Node& parent, std::string_view key, Action<> press, ButtonVariant variant) {
  QueltButton& button = Factory::Button(parent, "Try " + std::string(key), Key(key), variant);
  button.clicked.Listen(std::move(press));
  return button;
}

Choice& Choice::Make(Node& parent, std::string name, const std::vector<std::string>& words, int chosen,
                     Action<int> picked) {
  Image& plate = Factory::Panel(parent, std::move(name), ColorRole::SurfaceSunken, 10);
  Factory::Row(plate, 4, {4, 4, 4, 4});
  Choice& choice = plate.node().Add<Choice>();
  choice.picked = std::move(picked);
  for (const std::string& word : words) {
    std::string key = Key(word);
    // A word without a text gets an empty key here and is set literally below, so names that need
    // no translation can be used as they are.
    QueltButton& button =
        Factory::Button(plate, word, QueltLoc::Exists(key) ? key : "", ButtonVariant::Ghost, ControlSize::Small);
    if (!QueltLoc::Exists(key)) button.label->SetText(word);
    button.node().Get<RowLayout>()->SetPadding({12, 12, 0, 0});
    // Taken before the button is added, so it is the button's own position: 0 for the first.
    auto index = static_cast<int>(choice.buttons_.size());
    button.clicked.Listen({&choice, [&choice, index] { choice.Pick(index); }});
    choice.buttons_.push_back(button);
  }
  // Marks the first choice without calling picked, so building a page sets nothing off.
  choice.Pick(chosen, false);
  return choice;
}

// Selects one button and deselects the others; an index outside the row leaves none selected.
// Picking the selected one again still tells.
void Choice::Pick(int index, bool tell) {
  for (size_t i = 0; i < buttons_.size(); ++i) buttons_[i]->SetSelected(static_cast<int>(i) == index);
  if (tell) picked(index);
}

Own<Sprite> Landscape(int number) {
  constexpr int Width = 384, Height = 256;
  static const struct {
    const char *above, *below, *far, *near, *sun;
  } Colors[] = {{"#35507E", "#F2B79A", "#5B5F86", "#2C3A57", "#FFE3B8"},
                {"#2F7F95", "#CFEBDD", "#5FA39A", "#24585F", "#FFFFFF"},
                {"#5A4A82", "#F5C4C9", "#8C6A94", "#43335F", "#FFE9D6"},
                {"#1F3552", "#7FB2C9", "#3C6480", "#182A3F", "#EAF6FF"}};
  // The colours repeat after four, but the shift does not: number 5 has the colours of number 1
  // with other hills.
  const auto& colors = Colors[static_cast<size_t>(number) % std::size(Colors)];
  Color above = QueltTheme::Hex(colors.above), below = QueltTheme::Hex(colors.below), far = QueltTheme::Hex(colors.far),
        near = QueltTheme::Hex(colors.near), sun = QueltTheme::Hex(colors.sun);
  Pixels pixels(Width, Height);
  auto shift = static_cast<float>(number) * 1.7f;
  for (int y = 0; y < Height; ++y) {
    for (int x = 0; x < Width; ++x) {
      float u = static_cast<float>(x) / Width * 6, height = static_cast<float>(y);
      // Row 0 is the ground. The sky keeps its lower colour up to about row 59, is halfway at
      // about 157 and nearly at its upper colour in the top row.
      Color color = Lerp(below, above, Clamp01(height / Height * 1.3f - 0.3f));
      float distance =
          (Vector2{static_cast<float>(x), height} - Vector2{110 + 50 * std::fmod(shift, 4.0f), 172}).Length();
      // Full colour up to 23.5 from the centre, none from 24.5 on: a soft edge one pixel wide. The
      // later blends work alike.
      color = Lerp(color, sun, Clamp01(24.5f - distance));
      float farEdge = 104 + 22 * std::sin(u + shift) + 9 * std::sin(u * 2.3f + shift);
      float nearEdge = 58 + 20 * std::sin(u * 0.8f + shift * 2) + 7 * std::sin(u * 3.1f);
      // Far hills reach at most 135 and the sun begins above 147, so they never meet. The near
      // hills come last, since they may rise above the far ones and have to cover them.
      color = Lerp(color, far, Clamp01(farEdge - height));
      color = Lerp(color, near, Clamp01(nearEdge - height));
      uint8_t* at = pixels.At(x, y);
      for (float part : {color.r, color.g, color.b, 1.0f}) *at++ = static_cast<uint8_t>(std::lround(part * 255));
    }
  }
  return ::Make<Sprite>(::Make<Texture>(pixels, TextureOptions{.mips = true}));
}

}  // namespace Quelt::UI::Specimens
