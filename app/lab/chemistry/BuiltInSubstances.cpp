/*
 * Builds the lists of substances and reactions that are there from the start, anew at each call,
 * and gives the figures for carbon dioxide in water. Reactions name substances by id, but the
 * solids they make by colour, so both tables must use the same ids and colours. Once a table is
 * filled, a loop marks its entries as built in and fetches their names by id. `LabChem` then works
 * with the amounts, heats and acidities given here.
 */
#include "app/lab/chemistry/BuiltInSubstances.h"

#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Interactables {

namespace {

// Dissociation constants in mol/L, one for each hydrogen that the acid can give off, the strongest
// first: 1.738e-5 is a pKa of 4.76. Substances keep pointers to these, so they must last as long
// as the program.
const WeakAcid acetic{{1.738e-5}}, citric{{7.413e-4, 1.738e-5, 3.981e-7}}, carbonic{{4.467e-7, 4.677e-11}};

// More than looks: `LabChem` finds out how much of a solid there is by its colour. A reaction that
// makes a solid and the substance that stands for it must therefore share one constant, and two
// solids need different ones.
constexpr const char *ChalkWhite = "#F4F6F8", *HydroxideBlue = "#8CC8F0", *CarbonateGreen = "#86CDBB";
constexpr const char *CurdWhite = "#F4F3EE", *CopperSoapGreen = "#8CCDB4";
// Used both when a solid forms and when it dissolves, so that amounts come out even: 0.5 mmol of a
// copper solid adds 0.06 mL, and 0.06 mL counts as 0.5 mmol again.
constexpr float ChalkMl = 0.6f, CopperMl = 0.12f;  // mL for each mmol

Creator::LocText InBoth(const std::string& key) {
  Creator::LocText words;
  // A key without a text gives empty words, so a substance may do without a note.
  if (!UI::QueltLoc::Exists(key)) return words;
  for (const auto& language : UI::QueltLoc::Available)
    words.Set(language.code, UI::QueltLoc::GetIn(language.code, key));
  return words;
}

}  // namespace

const WeakAcid& BuiltInSubstances::CarbonicAcid() { return carbonic; }
// 0.038 mol/L at 20 degrees, and less by a factor of e for every 38 degrees more: about 0.014 at
// 58. As mol/L times mL gives mmol, 100 mL at 20 degrees hold 3.8 mmol.
double BuiltInSubstances::MostCarbonDioxide(float degrees) { return 0.038 * std::exp((20 - degrees) / 38); }

std::vector<SubstanceDef> BuiltInSubstances::Substances() {
  // `acidity` is hydrogen less hydroxide in mol/L, so bases are below 0: 0.1 means pH 1, and -0.1
  // means pH 13. Where `salt` is set, `LabChem` takes it as the fixed charge of each mole in a
  // mix, instead of working that out from the acidity. C++ wants the named fields in the order in
  // which the struct declares them.
  std::vector<SubstanceDef> all{
      {.id = "water", .opacity = 0.18f},
      {.id = "hcl", .colour = "#E4F0FF", .opacity = 0.2f, .conc = 0.1f, .acidity = 0.1f, .hazards = {"corrosive"}},
      {.id = "naoh", .colour = "#E4F0FF", .opacity = 0.2f, .conc = 0.1f, .acidity = -0.1f, .hazards = {"corrosive"}},
      {.id = "indicator",
       .colour = "#2F9E44",
       .opacity = 0.9f,
       .indicator = true,
       .boil = 78,
       .hazards = {"flammable"}},
      {.id = "cuso4",
       .colour = "#1E78F0",
       .opacity = 0.75f,
       .conc = 0.1f,
       .acidity = 0.0001f,
       .hazards = {"harmful", "environment"},
       .hydroxide = 2.2e-20},
      {.id = "na2co3",
       .colour = "#E4F0FF",
       .opacity = 0.2f,
       .conc = 0.1f,
       .acidity = -0.0043f,
       .hazards = {"harmful"},
       .acid = &carbonic},
      {.id = "nahco3",
       .colour = "#E4F0FF",
       .opacity = 0.2f,
       .conc = 0.1f,
       .acidity = -0.0000021f,
       .acid = &carbonic,
       .salt = 1},
      {.id = "limewater",
       .colour = "#EEF4FF",
       .opacity = 0.22f,
       .conc = 0.02f,
       .acidity = -0.04f,
       .hazards = {"corrosive"}},
      {.id = "nacl", .opacity = 0.18f, .conc = 0.1f, .onlyMade = true},
      {.id = "vinegar", .colour = "#F3EED9", .opacity = 0.2f, .conc = 0.83f, .acidity = 0.0038f, .acid = &acetic},
      {.id = "lemon", .colour = "#F4E7A1", .opacity = 0.45f, .conc = 0.3f, .acidity = 0.005f, .acid = &citric},
      {.id = "soapy", .colour = "#EEF2F6", .opacity = 0.35f, .conc = 0.01f, .acidity = -0.000032f},
      {.id = "detergent", .colour = "#CFE3F6", .opacity = 0.35f, .acidity = -0.001f, .hazards = {"harmful"}},
      // Dissolved salts are a mix of ions, so these names say one of them, and nothing of its partner.
      {.id = "acetate", .opacity = 0.18f, .conc = 0.1f, .onlyMade = true, .acid = &acetic, .salt = 1},
      {.id = "citrate", .opacity = 0.18f, .conc = 0.1f, .onlyMade = true, .acid = &citric, .salt = 3},
      {.id = "na2so4", .opacity = 0.18f, .conc = 0.1f, .onlyMade = true},
      {.id = "calcium", .opacity = 0.18f, .conc = 0.1f, .onlyMade = true},
      {.id = "hardwater", .opacity = 0.18f, .conc = 0.04f, .onlyMade = true, .acid = &carbonic, .salt = 1},
      // Soap curdles into flakes so fine that they float.
      {.id = "fattyacid", .colour = CurdWhite, .opacity = 0.9f, .conc = 0.01f, .onlyMade = true},
      {.id = "limesoap", .colour = CurdWhite, .opacity = 0.9f, .conc = 0.01f, .onlyMade = true},
      {.id = "coppersoap", .colour = CopperSoapGreen, .opacity = 0.9f, .conc = 0.01f, .onlyMade = true},
      {.id = "caco3", .colour = ChalkWhite, .opacity = 1, .onlyMade = true, .solid = ChalkMl},
      {.id = "cuoh2", .colour = HydroxideBlue, .opacity = 1, .onlyMade = true, .solid = CopperMl},
      {.id = "cuco3", .colour = CarbonateGreen, .opacity = 1, .onlyMade = true, .solid = CopperMl},
  };
  for (SubstanceDef& one : all) {
    one.builtIn = true;
    // The id is part of the key, so a new substance needs texts such as "lab.substance.hcl" and,
    // for the note, "lab.substance.hcl.note".
    one.name = InBoth("lab.substance." + one.id);
    one.note = InBoth("lab.substance." + one.id + ".note");
  }
  return all;
}

std::vector<ReactionDef> BuiltInSubstances::Reactions() {
  // Amounts are mmol for each unit, and the scarcest substance sets the units: 1 mmol of cuso4
  // with 3 of naoh gives 1 unit and leaves 1 of naoh. `heat` is in J for each unit, below 0 if the
  // liquid cools: 5 units of 57 warm 100 mL by about 0.7 degrees. The last two are `exact` because
  // vinegar and lemon can stand in for hcl: otherwise acetate and vinegar would react to give just
  // themselves again, and count as a reaction.
  std::vector<ReactionDef> all{
      {.id = "neutralisation", .uses = {{"hcl", 1}, {"naoh", 1}}, .makes = {{"nacl", 1}}, .heat = 57},
      {.id = "copper_hydroxide",
       .uses = {{"cuso4", 1}, {"naoh", 2}},
       .makes = {{"na2so4", 1}},
       .solid = HydroxideBlue,
       .solidMlPerMmol = CopperMl,
       .heat = 55},
      {.id = "copper_carbonate",
       .uses = {{"cuso4", 1}, {"na2co3", 1}},
       .makes = {{"na2so4", 1}},
       .solid = CarbonateGreen,
       .solidMlPerMmol = CopperMl,
       .heat = -17},
      {.id = "copper_hydrogen_carbonate",
       .uses = {{"cuso4", 1}, {"nahco3", 2}},
       .makes = {{"na2so4", 1}},
       .solid = CarbonateGreen,
       .solidMlPerMmol = CopperMl,
       .gas = "co2",
       .bubbles = 1,
       .seconds = 8,
       .heat = -45},
      // Carbonate takes up acid in two steps. Only the second one gives gas.
      {.id = "hydrogen_carbonate",
       .uses = {{"na2co3", 1}, {"hcl", 1}},
       .makes = {{"nahco3", 1}, {"nacl", 1}},
       .heat = 15},
      {.id = "carbonate_acid",
       .uses = {{"nahco3", 1}, {"hcl", 1}},
       .makes = {{"nacl", 1}},
       .gas = "co2",
       .bubbles = 1,
       .seconds = 8,
       .foam = true,
       .heat = -13},
      {.id = "hydrogen_carbonate_base", .uses = {{"nahco3", 1}, {"naoh", 1}}, .makes = {{"na2co3", 1}}, .heat = 41},
      {.id = "limewater_milky",
       .uses = {{"limewater", 1}, {"co2", 1}},
       .solid = ChalkWhite,
       .solidMlPerMmol = ChalkMl,
       .heat = 96},
      {.id = "limewater_carbonate",
       .uses = {{"calcium", 1}, {"na2co3", 1}},
       .makes = {{"nacl", 2}},
       .solid = ChalkWhite,
       .solidMlPerMmol = ChalkMl,
       .heat = -13},
      // Bases take up carbon dioxide: carbonate first, and hydrogen carbonate with more of it. That dissolves chalk.
      {.id = "base_carbon_dioxide", .uses = {{"naoh", 2}, {"co2", 1}}, .makes = {{"na2co3", 1}}, .heat = 108},
      {.id = "carbonate_carbon_dioxide", .uses = {{"na2co3", 1}, {"co2", 1}}, .makes = {{"nahco3", 2}}, .heat = 27},
      {.id = "calcium_carbonate_carbon_dioxide",
       .uses = {{"caco3", 1}, {"co2", 1}},
       .makes = {{"hardwater", 2}},
       .heat = 40},
      // Acids dissolve again what has settled.
      {.id = "copper_hydroxide_acid",
       .uses = {{"cuoh2", 1}, {"hcl", 2}},
       .makes = {{"cuso4", 1}, {"nacl", 2}},
       .heat = 57},
      {.id = "copper_carbonate_acid",
       .uses = {{"cuco3", 1}, {"hcl", 2}},
       .makes = {{"cuso4", 1}, {"nacl", 2}},
       .gas = "co2",
       .bubbles = 1,
       .seconds = 8,
       .heat = 20},
      {.id = "calcium_carbonate_acid",
       .uses = {{"caco3", 1}, {"hcl", 2}},
       .makes = {{"calcium", 1}},
       .gas = "co2",
       .bubbles = 1,
       .seconds = 8,
       .heat = 15},
      {.id = "soap_acid", .uses = {{"soapy", 1}, {"hcl", 1}}, .makes = {{"fattyacid", 1}, {"nacl", 1}}},
      {.id = "soap_lime", .uses = {{"soapy", 2}, {"calcium", 1}}, .makes = {{"limesoap", 2}, {"nacl", 2}}},
      {.id = "soap_copper", .uses = {{"soapy", 2}, {"cuso4", 1}}, .makes = {{"coppersoap", 2}, {"na2so4", 1}}},
      {.id = "lime_soap_acid", .uses = {{"limesoap", 2}, {"hcl", 2}}, .makes = {{"fattyacid", 2}, {"calcium", 1}}},
      {.id = "copper_soap_acid",
       .uses = {{"coppersoap", 2}, {"hcl", 2}},
       .makes = {{"fattyacid", 2}, {"cuso4", 1}, {"nacl", 2}}},
      {.id = "soap_base", .uses = {{"fattyacid", 1}, {"naoh", 1}}, .makes = {{"soapy", 1}}},
      {.id = "soap_carbonate", .uses = {{"fattyacid", 1}, {"na2co3", 1}}, .makes = {{"soapy", 1}, {"nahco3", 1}}},
      // A strong acid sets the weak ones free.
      {.id = "acetate_acid",
       .uses = {{"acetate", 1}, {"hcl", 1}},
       .makes = {{"vinegar", 1}, {"nacl", 1}},
       .exact = true},
      {.id = "citrate_acid", .uses = {{"citrate", 1}, {"hcl", 3}}, .makes = {{"lemon", 1}, {"nacl", 3}}, .exact = true},
  };
  for (ReactionDef& one : all) {
    one.builtIn = true;
    one.name = InBoth("lab.reaction." + one.id);
  }
  return all;
}

}  // namespace Quelt::Interactables
