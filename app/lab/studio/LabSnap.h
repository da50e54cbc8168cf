#pragma once

namespace Quelt::Interactables {

class LabObject;

// Puts a lab object down on what is below it, upright and with the same heading.
struct LabSnap {
  static void ToSurface(LabObject& lab);
};

}  // namespace Quelt::Interactables
