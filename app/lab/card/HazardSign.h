#pragma once
#include <string_view>

class Node;

namespace Quelt::Interactables {

// The pictogram that a bottle has for a danger: a black sign in a red diamond.
struct HazardSign {
  static constexpr float Size = 36;
  static void Add(Node& parent, std::string_view code);  // see SubstanceDef::hazards
};

}  // namespace Quelt::Interactables
