/*
 * Works out what the laboratory shows and calculates from its definitions: names that fall back to
 * the id, colours of liquids, and the charge of weak acids. Null and NaN stand for each other
 * where documents keep an optional temperature.
 */
#include "app/lab/chemistry/SubstanceDef.h"

#include "app/interface/kit/QueltTheme.h"

namespace Quelt::Interactables {

double WeakAcid::Charge(double hydrogen) const {
  double share = 1, all = 1, charged = 0;  // of the molecules that have given up 0, 1, 2... hydrogens
  // Each share is relative to the molecules that kept all their hydrogen, so hydrogen has to be
  // above 0. One constant of 1e-5 at hydrogen 1e-5: share 1, all 2, charge 0.5.
  for (size_t given = 0; given < constants.size(); ++given) {
    share *= constants[given] / hydrogen;
    all += share;
    charged += static_cast<double>(given + 1) * share;
  }
  return charged / all;
}

std::string SubstanceDef::Name() const {
  std::string words = name.Get();
  return words.empty() ? id : words;
}

Color SubstanceDef::Colour() const {
  return UI::QueltTheme::TryHex(colour).value_or(Color{1, 1, 1}).WithAlpha(Clamp01(opacity));
}

Color SubstanceDef::DotColour() const { return opacity < 0.3f ? Color{0.85f, 0.9f, 1} : Colour().WithAlpha(1); }

bool SubstanceDef::Corrosive() const { return std::ranges::count(hazards, "corrosive") > 0; }

std::string ReactionDef::Name() const {
  std::string words = name.Get();
  return words.empty() ? id : words;
}

bool ReactionDef::NumberOrNone::Read(float& number, const Json& from, JsonRules& rules) {
  number = std::numeric_limits<float>::quiet_NaN();
  return from.is_null() || KindOf<float>().read(&number, from, rules);
}

void ReactionDef::NumberOrNone::Write(float number, Json& to, JsonRules& rules) {
  if (std::isnan(number))
    to = Json();
  else
    KindOf<float>().write(&number, to, rules);
}

}  // namespace Quelt::Interactables
