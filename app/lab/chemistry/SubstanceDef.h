#pragma once
#include <cmath>

#include "app/interface/kit/LocText.h"
#include "app/making/documents/PhpConverters.h"
#include "base/Math.h"

namespace Quelt::Interactables {

// An acid that gives up only some of its hydrogen: what decides how sour it is.
struct WeakAcid {
  std::vector<double> constants;  // one for each hydrogen, the strongest first
  // The charge of its ions, for each molecule, in a liquid with this much hydrogen (mol/L); 0 to 3, to be counted as
  // negative.
  double Charge(double hydrogen) const;
};

// A liquid of the laboratory. Documents and scenes keep it in this form.
struct SubstanceDef {
  std::string id;
  Creator::LocText name;
  std::string colour = "#DCEBFF";
  float opacity = 0.25f;             // how strongly it colours a mix
  float conc = 0;                    // mol/L of what reacts in it. 0: it takes part in no reaction
  float acidity = 0;                 // mol/L of hydrogen ions, on its own; below 0: of hydroxide ions
  bool indicator = false;            // shows how acid a mix is, whatever its own colour
  float boil = 100;                  // °C
  std::vector<std::string> hazards;  // "corrosive", "flammable", "harmful", "environment", "toxic", "oxidising"
  Creator::LocText note;
  int layer = 0;  // 1: it floats, -1: it sinks. Kept for the documents that say so; nothing depends on it
  FIELDS(id, name, colour, opacity, Named("c", conc), Named("h", acidity), indicator, boil, hazards, note, layer)

  bool builtIn = false;
  bool onlyMade = false;           // comes about in reactions, and is never offered
  const WeakAcid* acid = nullptr;  // none: all that it gives up, it gives up at once
  int salt = 0;                    // of that acid: how many of its hydrogens a base has taken
  double hydroxide = 0;            // solubility product (mol³/L³) of the one that its metal forms. 0: it forms none
  float solid = 0;                 // mL that 1 mmol of it takes up on the ground. 0: it is a liquid

  std::string Name() const;  // never empty
  Color Colour() const;      // with its opacity
  Color DotColour() const;   // for lists: clear liquids are a pale blue
  bool Corrosive() const;
};

// What happens when substances meet. One unit of it uses and makes the given amounts, in mmol.
struct ReactionDef {
  std::string id;
  Creator::LocText name;
  ByName<float> uses, makes;  // substances, and gases that were led in
  std::string solid;          // its colour. Empty: none forms
  float solidMlPerMmol = 0.05f;
  std::string gas;  // that comes off, "co2". Empty: none
  float gasPerUnit = 1;
  float bubbles = 0;                                        // 0 to 1
  float seconds = 6;                                        // that it fizzes at room temperature
  bool foam = false, smoke = false;                         // nothing shows smoke
  float heat = 0;                                           // kJ for each mole. Below 0: it cools
  std::string glow;                                         // nothing shows it
  float minTemp = std::numeric_limits<float>::quiet_NaN();  // °C from which it runs
  std::string catalyst;                                     // has to be there, and stays
  bool fasterWhenHot = true;
  std::string sound;     // nothing plays it
  struct NumberOrNone {  // a null in documents
    static bool Read(float& number, const Json& from, JsonRules& rules);
    static void Write(float number, Json& to, JsonRules& rules);
  };
  FIELDS(id, name, Via<Creator::PhpMapConverter<float>>(uses), Via<Creator::PhpMapConverter<float>>(makes), solid,
         solidMlPerMmol, gas, gasPerUnit, bubbles, seconds, foam, smoke, heat, glow, Via<NumberOrNone>(minTemp),
         catalyst, Named("faster", fasterWhenHot), sound)

  bool builtIn = false;
  bool exact = false;  // takes only what it names, see BuiltInSubstances::StandIn

  std::string Name() const;  // never empty
};

}  // namespace Quelt::Interactables
