#pragma once

namespace Quelt::Tutorial {

// The way from the home screen to the island, on which one is alone.
class QueltWorldTourEntry {
 public:
  static void Enter();
  static void Boot();  // who comes there is shown around
};

}  // namespace Quelt::Tutorial
