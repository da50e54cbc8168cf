/*
 * Decides which theme holds at a node: the current one, or a light twin with an ink palette if the
 * nearest enabled QueltPaper above isn't slate. There are two twins, for cards and for windows,
 * each made when first needed and kept for the run. Only their palette is their own; the rest is
 * copied from the current theme at each request. A flag raised by the constructors spares the
 * climb through the parents until there is a paper.
 */
#include "app/interface/kit/QueltPaper.h"

#include <cmath>

#include "app/interface/kit/QueltWorkLetters.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

namespace Quelt::UI {

namespace {

struct Sheets {
  bool any = false;  // before the first one, nobody has to look for them
  Own<QueltTheme> cards, windows;
};
PerRun<Sheets> sheets;

// Dark enough to be read on the wall and on the oak floor of the house.
QueltTheme::Palette Ink() {
  const auto hex = &QueltTheme::Hex;
  QueltTheme::Palette ink;
  ink.background = hex("#ECE1D0");
  ink.surface = hex("#FFFAF0D9");
  ink.surfaceRaised = hex("#FFFAF0");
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
  ink.info = ink.accent;
  ink.disabled = hex("#CDBFA8");
  ink.focusRing = ink.accent;
  return ink;
}

// What can be pressed is white and has an edge; wells and tracks are a little darker than the ground.
QueltTheme::Palette WindowInk() {
  const auto hex = &QueltTheme::Hex;
  // Starts from the ink of the cards, so text, accents and borders stay the same in both; a change
  // there reaches the windows too.
  QueltTheme::Palette ink = Ink();
  ink.background = hex("#FBF5EB");
  ink.surface = hex("#FFFFFF");
  ink.surfaceRaised = hex("#F6EBDB");
  ink.surfaceSunken = hex("#EFE4D3");
  ink.disabled = hex("#E6DBCA");
  return ink;
}

// Papers that are switched off are passed over, and the search goes on from the parent of their
// node. An enabled slate one ends it with null, even if a light paper lies further up.
const QueltPaper* SheetBelow(const Node& node) {
  const auto* paper = node.Above<QueltPaper>();
  while (paper && !paper->enabled()) {
    const Node* above = paper->node().parent();
    paper = above ? above->Above<QueltPaper>() : nullptr;
  }
  return paper && !paper->slate ? paper : nullptr;
}

}  // namespace

Color QueltPaper::OnCards(ColorRole role) {
  // A theme made for this one call, as there is no node to look from; it always takes the palette
  // of the cards, not that of the windows.
  QueltTheme light;
  light.palette = Ink();
  return light.Resolve(role);
}

QueltTheme* QueltPaper::ThemeAt(const Node& node) {
  QueltTheme* current = QueltWorkLetters::ThemeAt(node);
  if (!sheets->any || !current) return current;
  const QueltPaper* paper = SheetBelow(node);
  if (!paper) return current;
  // Shared by all nodes of its kind, so a caller that changes the answer changes it for the others
  // too.
  Own<QueltTheme>& light = paper->window ? sheets->windows : sheets->cards;
  if (!light) {
    light = Make<QueltTheme>();
    light->palette = paper->window ? WindowInk() : Ink();
  }
  // Copied on every call, because the current theme can differ from the one seen last time. The
  // palette above is set only once.
  light->metrics = current->metrics;
  light->typography = current->typography;
  light->motion = current->motion;
  return light.Get();
}

Color QueltPaper::At(const Node& node, ColorRole role) {
  const QueltTheme* theme = ThemeAt(node);
  // White where there is no theme at all.
  return theme ? theme->Resolve(role) : Color{1, 1, 1, 1};
}

bool QueltPaper::IsWindow(const Node& node) {
  const QueltPaper* paper = sheets->any ? SheetBelow(node) : nullptr;
  return paper && paper->window;
}

Color QueltPaper::Legible(const Node& node, Color colour) {
  constexpr float Lightest = 0.17f;  // whose contrast to white is 4.8
  if (!sheets->any || !SheetBelow(node)) return colour;
  const auto linear = [](float part) { return std::pow(part, 2.2f); };
  // The parts are made linear before they are weighed, as the weights for red, green and blue hold
  // for light and not for stored values.
  const float light = 0.2126f * linear(colour.r) + 0.7152f * linear(colour.g) + 0.0722f * linear(colour.b);
  if (light <= Lightest) return colour;
  // The root undoes the power of 2.2, so the scaled colour lands on Lightest. White has a light of
  // 1 and a share of about 0.45, and becomes a middle grey. Scaling all three alike keeps the hue.
  const float share = std::pow(Lightest / light, 1 / 2.2f);
  return {colour.r * share, colour.g * share, colour.b * share, colour.a};
}

// The flag is only ever raised here, so it stays up when the last paper is gone. The copy
// constructor has to raise it as well, because copying doesn't run the default one.
QueltPaper::QueltPaper() { sheets->any = true; }
QueltPaper::QueltPaper(const QueltPaper& other) : Component(other) { sheets->any = true; }

}  // namespace Quelt::UI
