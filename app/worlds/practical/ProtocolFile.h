#pragma once
#include "app/worlds/practical/Etape.h"
#include "base/Math.h"

// A laboratory protocol as its author has written it: steps, the colours of solutions, and what stands on the bench.
// Fields stand in lines with "," between them:
//
//   Dilution
//   Etape 1 : Ink and water
//   -Afficher,Draw 100 µl of ink,Pipette,100,Ink, ,Ink,First set the pipette to 100 µl
//   -Vortex,Ink,Close the tube first
//   GenCaracteristiques
//   Couleur,Ink,Bleu nuit
//   GenObjets
//   solution,eppendorf15,Ink,Ink,1000
struct ProtocolFile {
  std::string title;
  std::map<int, std::string> headings;                // of the steps
  std::map<int, std::map<int, infoTp::Etape>> steps;  // by step and sub-step, both from 1
  std::map<std::string, Color> colours;               // of solutions
  std::vector<std::vector<std::string>> objects;      // one for each line, by fields
  std::vector<std::string> wrong;                     // lines that say nothing, for the author

  static ProtocolFile Read(std::string_view text);
  // Takes over what the learner reads from the same protocol in another language. Names of solutions stay: the steps
  // know them by these.
  void Translate(const ProtocolFile& other);

  static constexpr const char* Base = "Base";            // the colour of a solution that has none of its own
  static const std::map<std::string, Color>& Colours();  // that a protocol may name

 private:
  void ReadStep(const std::vector<std::string>& fields);
  void ReadColour(const std::vector<std::string>& fields);
};
