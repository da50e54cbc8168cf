#pragma once

namespace Quelt::Interactables {

// Follows the light of all lasers through the room, once in each frame. A laser whose light meets nothing that has
// changed keeps it as it was.
class LabBeamTrace {
 public:
  static void Ensure();  // runs from now on
  static void Run();
  // In this run, for measures.
  static int TracedLasers();
};

}  // namespace Quelt::Interactables
