/*
 * Mixes what a reaction uses in a temporary LabMix, lets it react, and shows the colours before
 * and after with a few lines of readings. Liquids go in first, because their amounts limit how
 * much solid and gas is added. The state before must be read ahead of React, which changes the
 * same mix.
 */
#include "app/lab/studio/LabTry.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/studio/GlassPicture.h"
#include "base/Text.h"

namespace Quelt::Interactables {

using namespace Creator;

namespace {

void Swatch(Node& row, Color colour, const char* key, bool solid = false) {
  Box& column = CreatorUI::Column(row, key, 6);
  UI::QueltUIFactory::Size(column, 140);
  GlassPicture::Add(column, 132).Show(colour, solid);
  CreatorUI::Label(column, key, TextRole::Caption, ColorRole::TextSecondary).SetAlign(AlignX::Center, AlignY::Top);
}

std::string OneDecimal(float number) { return UI::QueltNumbers::Say(number, "0.0"); }

// Another reaction may have used up what the tried one needs.
std::string NamesOf(const std::vector<LabChem::Happened>& happened, const ReactionDef& tried) {
  std::vector<std::string> names;
  for (const LabChem::Happened& one : happened) {
    const bool unnamed = one.reaction == tried.id && tried.name.IsEmpty();
    // The tried reaction is taken from the argument, so a draft that is not stored still gets its
    // name, or the text for a new one. Repeated names are listed once.
    const ReactionDef* known = one.reaction == tried.id ? &tried : LabSubstances::Reaction(one.reaction);
    const std::string name = unnamed ? QueltLoc::Get("lab.studio.newReaction") : known ? known->Name() : "";
    if (!name.empty() && !std::ranges::count(names, name)) names.push_back(name);
  }
  return Text::Join(names, ", ");
}

}  // namespace

void LabTry::Run(const ReactionDef& reaction) {
  // Kept between calls, so a second run replaces the window of the first. Closing it or pressing
  // the button empties this variable.
  static PerRun<Own<CreatorModal>> window;
  constexpr double Ml = 10;  // of each liquid
  LabMix mix;
  double units = 1;  // for which the liquids are enough
  for (const auto& [id, ratio] : reaction.uses) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    if (!substance || substance->solid > 0) continue;
    // Volume grows with the ratio, so all dissolved substances suffice for the same number of
    // units. With ratio 2 and conc 0.05, 20 ml hold 1, enough for 0.5 units. A liquid without a
    // concentration adds 10 ml and sets no limit.
    mix.Add(id, substance->conc > 0 ? Ml * ratio : Ml);
    if (substance->conc > 0) units = std::min(units, Ml * substance->conc);
  }
  for (const auto& [id, ratio] : reaction.uses) {
    const SubstanceDef* substance = LabSubstances::Get(id);
    // Needs the final units, hence the second pass. At 0.5 units, ratio 2 and a solid value of 3,
    // the amount is 3.
    if (substance && substance->solid > 0)
      mix.AddSolid(substance->colour, units * ratio * substance->solid, 0);
    else if (!substance)
      mix.gas[id] += units * ratio;  // what is no substance is a gas that is led in
  }
  // As warm as it needs to be.
  if (reaction.minTemp > mix.temp) LabChem::SetTemperature(mix, reaction.minTemp);
  const float phBefore = LabChem::Ph(mix);
  const Color before = LabChem::Colour(mix);
  std::vector<LabChem::Happened> happened;
  {
    // The braces limit the trial to this one call of React; it ends before the results are shown.
    const LabSubstances::Trial trial(reaction);
    happened = LabChem::React(mix, 0);
  }
  const LabChem::Look solid = LabChem::Settled(mix, 60);

  window = CreatorUI::MakeModal("QueltLabTry", "lab.try.title", 560, 0, true, CreatorUI::ModalOrder + 2);
  CreatorModal& modal = **window;
  const Action<> close([] { window = nullptr; });
  modal.Closing.Listen(close);
  Box& colours = CreatorUI::Row(*modal.body, "Colours", 16, 164, Align::MiddleCenter);
  Swatch(colours, before, "lab.try.before");
  CreatorUI::Icon(colours, "arrow_forward", 28);
  Swatch(colours, LabChem::Colour(mix), "lab.try.after");
  // Tiny remains of solid, up to 0.01, get no picture of their own.
  if (solid.amount > 0.01) Swatch(colours, solid.colour, "lab.try.solid", true);

  const std::string names = NamesOf(happened, reaction);
  std::string words = names.empty() ? QueltLoc::Get("lab.try.nothing") : QueltLoc::Get("lab.try.happens", {names});
  words += "\n" + QueltLoc::Get("lab.try.ph", {OneDecimal(phBefore), OneDecimal(LabChem::Ph(mix))});
  words += "\n" + QueltLoc::Get("lab.try.temp", {OneDecimal(mix.temp)});
  if (mix.fizz > 0) words += "\n" + QueltLoc::Get(mix.foam ? "lab.try.foam" : "lab.try.bubbles");
  if (!mix.released.empty()) words += "\n" + QueltLoc::Get("lab.try.gas");
  CreatorUI::Words(*modal.body, words).SetTags(false).SetWrap(true);
  CreatorUI::Button(*modal.footer, "common.done", ButtonVariant::Primary, "check", close);
  modal.Show(true);
}

}  // namespace Quelt::Interactables
