/*
 * Paints and sounds one chip of the tool bar. Whatever changes its state, be it SetOn, the theme
 * or the button's own state, ends in Repaint, which works out all colours anew. Say and ShowCount
 * change the content and leave the colours alone.
 */
#include "app/making/editing/marks/EditChip.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/interface/widgets/OpenLine.h"

namespace Quelt::Editing {

using namespace UI;

void EditChip::SetOn(bool on) {
  if (std::exchange(on_, on) != on) Repaint();
}

void EditChip::Say(std::string_view picture, std::string_view key) {
  if (picture_ != picture) QueltIconSprites::Set(icon.Get(), picture_ = picture);
  if (words) words->node().Need<LocalizedText>().SetKey(key);
}

void EditChip::ShowCount(int number) {
  Node& badge = *count->node().parent();
  // The comparison with 0 binds first: the badge is switched only when being seen and having
  // something to count disagree.
  if (badge.active() != number > 0) badge.SetActive(number > 0);
  const std::string text = number > 99 ? "99+" : std::to_string(number);
  // From 100 on the text stays "99+", so going from 120 to 150 measures nothing again.
  if (number <= 0 || count->text() == text) return;
  constexpr float Beside = 5;
  count->SetText(text);
  Box& ground = *badge.Get<Box>();
  // Measured after the new text is set. The badge never gets narrower than it is high: at a height
  // of 20, words 8 wide give 20 and words 14 wide give 24.
  ground.SetSize(0, std::max(ground.height(), count->Preferred().x + 2 * Beside));
}

void EditChip::Repaint() {
  const QueltTheme* theme = QueltThemes::Current();
  if (!theme || !plate) return;
  const QueltTheme::Palette& p = theme->palette;
  // All chips share one plate, so they have no ground of their own. Only the one that ends editing has.
  const bool pointed = hovered() && interactable();
  Color fill = pointed ? p.surfaceRaised : p.surfaceRaised.WithAlpha(0), content = p.textSecondary;
  if (look == Look::Grave) {
    fill = p.danger.WithAlpha(pointed ? 0.2f : 0);
    content = p.danger;
  }
  if (look == Look::Exit) {
    fill = pointed ? p.accentHover : p.accent;
    content = p.textOnAccent;
  }
  OpenLine::Show(node(), on_);
  if (on_) content = p.textPrimary;
  // Comes last so that it wins over the look and over being on: a chip that can't be used loses
  // its ground, even the one that ends editing.
  if (!interactable()) {
    fill.a = 0;
    content = p.textMuted.WithAlpha(0.6f);
  }
  plate->SetColor(fill);
  if (icon) icon->SetColor(content);
  if (words) words->SetColor(content);
}

void EditChip::Press() {
  if (Usable()) QueltUISound::Play(QueltUICue::Click);
  Button::Press();
}

void EditChip::OnEnable() {
  tinted = false;
  QueltThemes::Changed().Listen(this, &EditChip::Repaint);
  Button::OnEnable();
  // The chip doesn't hear of theme changes while it is disabled, so it catches up here.
  Repaint();
}

void EditChip::OnDisable() {
  QueltThemes::Changed().Stop(this, &EditChip::Repaint);
  Button::OnDisable();
}

void EditChip::OnPointerEnter(PointerEvent& event) {
  Button::OnPointerEnter(event);
  if (Usable()) QueltUISound::Play(QueltUICue::Hover);
}

}  // namespace Quelt::Editing
