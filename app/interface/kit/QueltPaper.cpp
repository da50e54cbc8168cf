#include "app/interface/kit/QueltPaper.h"

#include "app/interface/kit/QueltWorkLetters.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

namespace {

struct Sheets {
  bool any = false;  // before the first one, nobody has to look for them
  Own<QueltTheme> theme;
};
PerRun<Sheets> sheets;

// Dark enough to be read on the wall and on the oak floor of the house.
QueltTheme::Palette Ink() {
  const auto hex = &QueltTheme::Hex;
  QueltTheme::Palette ink;
  ink.background = hex("#ECE1D0");
  ink.surface = hex("#FFFAF0D9");
  ink.surfaceRaised = hex("#FFFFFF");
  ink.surfaceSunken = hex("#FFFAF0A6");
  ink.border = hex("#5C3D2138");
  ink.borderStrong = hex("#5C3D2170");
  ink.textPrimary = hex("#06222A");
  ink.textSecondary = hex("#33474F");
  ink.textMuted = hex("#4A5C63");
  ink.textOnAccent = hex("#FFFFFF");
  ink.accent = hex("#086B85");
  ink.accentHover = hex("#0A7F9D");
  ink.accentPressed = hex("#065468");
  ink.accentSoft = hex("#086B8524");
  ink.success = hex("#0A6B43");
  ink.warning = hex("#8A5300");
  ink.danger = hex("#B0233A");
  ink.info = hex("#1D5FA8");
  ink.disabled = hex("#CDBFA8");
  ink.focusRing = ink.accent;
  return ink;
}

}  // namespace

QueltTheme* QueltPaper::ThemeAt(const Node& node) {
  QueltTheme* current = QueltWorkLetters::ThemeAt(node);
  if (!sheets->any || !current) return current;
  const auto* paper = node.Above<QueltPaper>();
  if (!paper || !paper->enabled()) return current;
  Own<QueltTheme>& light = sheets->theme;
  if (!light) {
    light = Make<QueltTheme>();
    light->palette = Ink();
  }
  light->metrics = current->metrics;
  light->typography = current->typography;
  light->motion = current->motion;
  return light.Get();
}

Color QueltPaper::At(const Node& node, ColorRole role) {
  const QueltTheme* theme = ThemeAt(node);
  return theme ? theme->Resolve(role) : Color{1, 1, 1, 1};
}

QueltPaper::QueltPaper() { sheets->any = true; }
QueltPaper::QueltPaper(const QueltPaper& other) : Component(other) { sheets->any = true; }

}  // namespace Quelt::UI
