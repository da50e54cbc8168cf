/*
 * Sets a text, measures it and draws it. Changes to the text or its format drop what was laid out
 * and measured; the layout then asks for the wanted sizes, which measures anew, and painting
 * arranges the text in its box and draws marks, letters and lines in that order. Const methods
 * share the cache in `laid_`: `set` says that it holds the current text, `arranged` that this text
 * stands in the current box. Setting the text anew must therefore clear `arranged`.
 */
#include "engine/interface/graphics/Label.h"

#include "base/PerRun.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/IconSize.h"
#include "engine/interface/graphics/RunningText.h"
#include "engine/interface/graphics/TypedLines.h"
#include "engine/interface/text/EvenLines.h"
#include "engine/render/Material.h"

namespace {

// A colour chosen by a tag stays; other text takes the label's colour. Both fade with the label.
Color Ink(const Color& color, bool inked, const Color& own) {
  // The product already carries the label's alpha; a tag's colour has to be given it. Red at alpha
  // 1 in a label at 0.5 is drawn as red at 0.5.
  return inked ? color.WithAlpha(color.a * own.a) : color * own;
}

// On a canvas for fingers. Not where it may be cut, nor where it was left so little width that it would be a tower of
// letters.
bool KeepsHeight(const Label& label) {
  constexpr float Letters = 4;
  const TextFormat& format = label.format();
  // With a size of 16, a wrapping label narrower than 64 units doesn't insist on its height.
  if (format.overflow != Overflow::Show || (format.wrap && label.box().width() < Letters * format.size)) return false;
  const Canvas* canvas = Canvas::Of(label.node());
  return canvas && canvas->finger() > 0;
}

// How much of a width its lines take, with its margins.
float LineWithin(const Label& label, float width) {
  constexpr float Single = 4.0f / 3;
  const TextFormat& format = label.format();
  const float longest = RunningText::Longest * format.size + label.margins().left + label.margins().right;
  if (width <= longest || !format.wrap || format.largest > 0 || !label.node().Get<RunningText>()) return width;
  // A text that would run over by up to a third stays on one line if the width allows it. With a
  // limit of 600 and enough width, a text of 780 keeps the whole width, while one of 900 wraps at
  // 600. `Preferred()` without a width doesn't come back here, so the two don't call each other
  // endlessly.
  return label.Preferred().x <= std::min(width, longest * Single) ? width : longest;
}

// Its margins, and what its lines leave free.
Label::Margins Around(const Label& label) {
  Label::Margins around = label.margins();
  const float width = label.box().width(), free = width - LineWithin(label, width);
  const AlignX align = label.format().alignX;
  // The share of the free width that goes to the left. Lines of 600 in a width of 1000 leave 400:
  // none of it goes left for left alignment, 200 for centred text, and all 400 otherwise.
  const float before = align == AlignX::Left ? 0 : align == AlignX::Center ? 0.5f : 1;
  around.left += free * before;
  around.right += free * (1 - before);
  return around;
}

}  // namespace

Label& Label::SetText(std::string_view text) {
  if (text == text_) return *this;
  text_ = text;
  Changed();
  // Comes after the old layout was dropped, so whoever listens can measure the new text at once.
  rewritten();
  return *this;
}

Label& Label::SetFormat(const TextFormat& format) {
  if (format == format_) return *this;
  format_ = format;
  Changed();
  return *this;
}

Label& Label::SetMargins(const Margins& margins) {
  if (margins == margins_) return *this;
  margins_ = margins;
  Changed();
  return *this;
}

Label& Label::SetVisibleCharacters(int count) {
  if (count == visible_) return *this;
  visible_ = count;
  // Only painting heeds the count. The layout stays, so letters that appear one by one don't shift
  // the others or the box.
  Repaint();
  return *this;
}

Label& Label::SetChanger(const Own<TextChanger>& changer) {
  if (changer == changer_) return *this;
  // The changer's answer is kept in the layout. If it would answer differently later, that shows
  // only once the text is set anew.
  changer_ = changer;
  Changed();
  return *this;
}

const Own<Material>& Label::CommonMaterial() const {
  static PerRun<std::map<const Font*, Own<Material>>> materials;
  Own<Material>& material = materials.Get()[format_.font];
  // Made when a font is first asked for. If none could be had, the entry stays empty and the next
  // call tries again.
  if (!material && (material = Material::Of("Interface/Distance Field Text"))) material->name = format_.font->name();
  return material;
}

void Label::Changed() {
  laid_->set = laid_->arranged = false;
  // No real width equals -1, so both entries are measured again when next asked for.
  for (auto& one : laid_->measured) one.width = -1;
  Repaint();
  if (ActiveAndEnabled()) Layout::Mark(node());
}

void Label::OnEnable() {
  Graphic::OnEnable();
  // Changes made while it was off didn't mark the layout, so this catches up on them.
  Layout::Mark(node());
}

void Label::OnDisable() {
  Graphic::OnDisable();
  Layout::Mark(node());
}

// The height that goes with the width it has been given. Under fingers, where buttons and fields grow, it keeps all of
// it: what stands around it makes room.
Sizes Label::Wants(int axis) {
  // The width is that of the unwrapped text and doesn't depend on the box. The height of a
  // wrapping text does, so the box must have its new width before the other axis is asked.
  if (axis == 0) return {0, Preferred().x, -1};
  const float height = Preferred(format_.wrap ? box().width() : TextLayout::Unlimited).y;
  return {KeepsHeight(*this) ? height : 0, height, -1};
}

void Label::OnResized() {
  // The text stays set, and the measured sizes stay too, since each is kept with the width it
  // belongs to.
  laid_->arranged = false;
  Repaint();
}

Vector2 Label::Area() const {
  const Rect rect = box().rect();
  const Margins around = Around(*this);
  // Margins larger than the box leave an area of 0, not a negative one.
  return {std::max(rect.width - around.left - around.right, 0.0f),
          std::max(rect.height - around.bottom - around.top, 0.0f)};
}

Vector2 Label::corner() const {
  const Rect rect = box().rect();
  const Margins around = Around(*this);
  return {rect.x + around.left, rect.y + around.bottom};
}

Vector2 Label::Preferred(float width) const {
  Laid& laid = *laid_;
  // One entry for unlimited width and one for the last limited width. Asking for two limited
  // widths in turn measures each time.
  auto& known = laid.measured[width < TextLayout::Unlimited ? 1 : 0];
  if (known.width != width) {
    // With an automatic size the text is set anew for each measurement, and `layout()` has to
    // arrange it again afterwards.
    if (!laid.set || format_.largest > 0) {
      laid.layout.Set(changer_ ? changer_->Change(text_) : text_, format_);
      laid.set = true;
      laid.arranged = false;
    }
    float across = margins_.left + margins_.right;
    known.size =
        laid.layout.Measure(width < TextLayout::Unlimited ? std::max(LineWithin(*this, width) - across, 0.0f) : width);
    known.size += {across, margins_.bottom + margins_.top};
    known.width = width;
  }
  return known.size;
}

const TextLayout& Label::layout() const {
  Laid& laid = *laid_;
  if (!laid.set) {
    laid.layout.Set(changer_ ? changer_->Change(text_) : text_, format_);
    laid.set = true;
    laid.arranged = false;
  }
  if (!laid.arranged) {
    // It needs a name to live until `Arrange` is done; a temporary would be gone before that.
    const EvenLines even(format_.wrap && !node().Get<TypedLines>());
    laid.layout.Arrange(Area());
    laid.arranged = true;
  }
  return laid.layout;
}

const std::string* Label::LinkAt(Vector2 point) const { return layout().LinkAt(point - corner()); }

void Label::Paint(Brush& brush) {
  if (text_.empty()) return;
  const TextLayout& layout = this->layout();
  if (layout.lines().empty()) return;
  Vector2 corner = this->corner();
  const auto& stretches = layout.markup().stretches;
  auto decorated = [&](auto test) {
    return std::any_of(stretches.begin(), stretches.end(), [&](const auto& one) { return test(one.look); });
  };
  if (decorated([](const Markup::Look& look) { return look.mark.a > 0; })) PaintRules(brush, true);

  // Counted in bytes of the text. For 10 bytes the end is 11, so a glyph that stands at byte 10,
  // behind the last one, is drawn as well.
  size_t end = visible_ < 0 ? layout.text().size() + 1 : layout.BytesOf(visible_);
  const Color& own = color();
  const bool isIcon = format_.font == &Font::Icons() || format_.font == &Font::Icons(true);
  for (const TextLayout::Line& line : layout.lines()) {
    // A margin for letters that reach out of their line. Long texts are mostly out of sight.
    float more = line.ascent + line.descent;
    // With an ascent of 12 and a descent of 4 the tested box is 48 high: the line itself and as
    // much again below and above.
    if (brush.Hides({corner.x + line.left - more, corner.y + line.baseline - line.descent - more, line.width + 2 * more,
                     3 * more}))
      continue;
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      const TextLayout::Glyph& glyph = layout.glyphs()[i];
      // Skips instead of stopping, so the bytes needn't rise along the line.
      if (glyph.at >= end) continue;
      const Markup::Look& look = stretches[glyph.look].look;
      const Vector2 place{corner.x + glyph.x, corner.y + glyph.y};
      const Color colour = Ink(look.color, look.inked, own);
      if (isIcon)
        IconSize::Draw(brush, canvas(), glyph.face, glyph.glyph, look.size, place, colour);
      else
        brush.Letter(glyph.face, glyph.glyph, look.size, place, colour);
    }
  }
  if (decorated([](const Markup::Look& look) { return look.underlined || look.struck; })) PaintRules(brush, false);
}

// Marks lie behind the letters, lines over them. Both run through a line as long as the look stays.
void Label::PaintRules(Brush& brush, bool marks) const {
  const TextLayout& layout = this->layout();
  Vector2 corner = this->corner();
  const auto& stretches = layout.markup().stretches;
  // Taken from the label's own font, not from the face of each glyph, so the rules keep their
  // proportions where letters come from another face.
  const Face& face = Face::Get(format_.font->Cut(layout.size(), format_.bold, format_.italic));
  size_t end = visible_ < 0 ? layout.text().size() + 1 : layout.BytesOf(visible_);
  for (const TextLayout::Line& line : layout.lines()) {
    for (uint32_t i = line.firstGlyph; i < line.endGlyph;) {
      uint32_t first = i;
      const Markup::Look& look = stretches[layout.glyphs()[first].look].look;
      float left = layout.glyphs()[first].pen, right = left;
      // Neighbours that look alike form one run, even from different stretches, so their rule has
      // no gaps. It reaches from the pen of the first glyph to the end of the last.
      while (i < line.endGlyph && layout.glyphs()[i].at < end && stretches[layout.glyphs()[i].look].look == look) {
        right = layout.glyphs()[i].pen + layout.glyphs()[i].advance;
        ++i;
      }
      // A glyph always matches its own look, so an empty run means that it lies beyond the visible
      // end. Without this the loop would never move on.
      if (i == first) break;
      if (marks) {
        if (look.mark.a > 0)
          brush.Fill(
              {corner.x + left, corner.y + line.baseline - line.descent, right - left, line.ascent + line.descent},
              Ink(look.mark, true, color()));
        continue;
      }
      // Rules are centred on their height and follow raised letters. At a size of 20 and an
      // x-height of 0.5 a struck line runs 5 units above the baseline.
      float height = face.ruleHeight * look.size, baseline = corner.y + line.baseline + look.rise;
      if (look.underlined)
        brush.Fill({corner.x + left, baseline - face.underline * look.size - height / 2, right - left, height},
                   Ink(look.ruleColor, look.ruleInked, color()));
      if (look.struck)
        brush.Fill({corner.x + left, baseline + face.xHeight * look.size / 2 - height / 2, right - left, height},
                   Ink(look.color, look.inked, color()));
    }
  }
}
