#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace infoTp {

// The steps that one can do at the bench.
enum TypeAction : int32_t {
  mixer,
  four,
  centri,
  vortex,
  AjoutDansPipette,
  AjoutDansTube,
  AjoutDansColonne,
  SeparerColonne,
  AttacheColonne,
  Jetter,
  thermo
};

// One step of a protocol: what the learner is to do next, or what they have just done with an instrument.
struct Etape {
  bool visible = false;       // stands on the board, with a box that is ticked
  std::string text;           // as on the board
  std::string avertissement;  // shown when the learner does something else
  TypeAction type_etape = mixer;
  float temperature = 0;
  std::string programme;  // of the thermocycler
  float temps = 0, tour_minute = 0;
  float quantiter = 0;                                        // microlitres
  std::vector<std::string> nomDepart, nomNouveau, nomArrive;  // solutions: from where, what they become, where to
  std::map<std::string, std::string> correspondance;          // what each one becomes
  std::map<std::string, float> correspondanceliquide;         // and how much of it there is
  bool checkBec = false;                                      // only beside the lit burner

  // Names stand side by side, with "/" between them.
  void setUpNom(std::string_view nomDep, std::string_view nomNou, std::string_view nomArr);
  void SetUpLiquide(std::string_view liquide);
  bool EqualsNom(const Etape& other) const;  // the other one's names are among these
  bool Equals(const Etape& other) const;     // the other one is what this one asks for
};

// Point and comma are both decimal, whatever the language.
float Number(std::string_view text, float otherwise = 0);

}  // namespace infoTp
