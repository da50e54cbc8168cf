#pragma once

namespace Quelt::Creator {

// Hats, glasses, an apron: pieces to wear whose shapes come with the program. They were drawn for a person of 1.75 m
// and are made larger and broader for others.
class DrawnPieces {
 public:
  static void Register();  // among the accessories
};

}  // namespace Quelt::Creator
