/*
 * Ties labels and graphics to roles of the theme. Both components apply their role when enabled,
 * listen for theme changes until disabled, and apply it again on each one. The theme comes from
 * QueltPaper::ThemeAt, so it is chosen for the node. Code that sets a role field directly on an
 * enabled component must call Apply itself; SetColor and SetRole do so.
 */
#include "app/interface/kit/QueltThemed.h"

#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "base/Numbers.h"

namespace Quelt::UI {

void QueltThemedText::Apply() {
  if (!label) label = node().Get<Label>();
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  if (!theme || !label || role == TextRole::None) return;
  QueltTheme::TextStyle style = theme->Resolve(role);
  // Starts from the label's own format, so what isn't set below, such as line spacing, is kept.
  TextFormat format = label->format();
  if (style.font) format.font = style.font;
  if (const float size = style.size * QueltWorkLetters::ShareAt(node()); !keepAuthoredSize && size != format.size) {
    // Scaled while format.size still holds the old size: going from 16 to 22 turns limits of 10
    // and 16 into 13.75 and 22.
    if (format.largest > 0) {  // letters that shrink to fit do so from the new size
      format.smallest *= size / format.size;
      format.largest *= size / format.size;
    }
    format.size = size;
  }
  format.letterSpacing = style.tracking;
  format.bold = style.bold;
  // These styles don't survive a theme, even if the label was made with them.
  format.italic = format.underlined = format.struck = format.upperCase = false;
  label->SetFormat(format);
  if (!manageColor) return;
  // An override goes before the role's own colour; either may still be exchanged for the ground
  // the text lies on.
  const ColorRole ink = colorOverride != ColorRole::None ? colorOverride : style.color;
  label->SetColor(theme->Resolve(QueltLitGround::Ink(node(), ink)));
}

void QueltThemedText::SetColor(ColorRole color) {
  colorOverride = color;
  Apply();
}

void QueltThemedText::OnEnable() {
  QueltThemes::Changed().Listen(this, &QueltThemedText::Apply);
  Apply();
}
void QueltThemedText::OnDisable() { QueltThemes::Changed().Stop(this, &QueltThemedText::Apply); }

void QueltThemedImage::Apply() {
  if (!graphic) graphic = node().Get<Graphic>();
  const QueltTheme* theme = QueltPaper::ThemeAt(node());
  if (!theme || !graphic || role == ColorRole::None) return;
  Color color = theme->Resolve(role);
  // Starts from a fresh theme colour each time, so repeated calls don't multiply the opacity
  // twice.
  color.a *= opacity;
  if (role == ColorRole::Overlay && (*ClearOverlays)()) color.a = 0;
  graphic->SetColor(color);
}

void QueltThemedImage::SetRole(ColorRole newRole) {
  role = newRole;
  Apply();
}

// A border without a shape would fill its whole box: it takes the outline that fits its parent.
void QueltThemedImage::RepairOutline() {
  auto* image = dynamic_cast<Image*>(graphic.Get());
  if (role != ColorRole::Border || !image || image->sprite()) return;
  int radius = 12;
  constexpr std::string_view rounded = "QueltRounded";
  Node* parent = node().parent();
  Image* around = parent ? parent->Get<Image>() : nullptr;
  if (around && around->sprite() && around->sprite()->name.starts_with(rounded)) {
    // The radius is read from the sprite's name: "QueltRounded10" gives 10. Without a number of at
    // least 1 it stays 12.
    auto number = Numbers::ParseInt(std::string_view(around->sprite()->name).substr(rounded.size()));
    if (number && *number >= 1) radius = *number;
  }
  image->SetSprite(QueltSprites::RoundedOutline(radius, 1))
      .SetMode(Image::Mode::Sliced)
      .SetFillsCenter(false)
      .SetMultiplier(1);
}

void QueltThemedImage::OnEnable() {
  QueltThemes::Changed().Listen(this, &QueltThemedImage::Apply);
  // Fetched before RepairOutline, which reads graphic and would otherwise find none to repair.
  if (!graphic) graphic = node().Get<Graphic>();
  RepairOutline();
  Apply();
}
void QueltThemedImage::OnDisable() { QueltThemes::Changed().Stop(this, &QueltThemedImage::Apply); }

}  // namespace Quelt::UI
