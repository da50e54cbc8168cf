/*
 * Answers colours from the current theme and mixes them, with shares held between 0 and 1.
 */
#include "app/blocks/workspace/look/CobbleTheme.h"

#include "app/interface/screen/QueltPhoneSize.h"

using Quelt::UI::QueltTheme;

const QueltTheme::Palette& CobbleTheme::P() {
  // Used while there is no theme; static, because a reference to it is handed out.
  static const QueltTheme::Palette fallback;
  const QueltTheme* theme = Quelt::UI::QueltThemes::Current();
  return theme ? theme->palette : fallback;
}

float CobbleTheme::FontSmall() { return Quelt::UI::QueltPhoneSize::IsPhone() ? FontField : 14.375f; }

Color CobbleTheme::Mix(const Color& a, const Color& b, float t) { return Lerp(a, b, Clamp01(t)).WithAlpha(a.a); }

Color CobbleTheme::Lighten(const Color& c, float t) { return Lerp(c, Color{1, 1, 1, 1}, Clamp01(t)); }
