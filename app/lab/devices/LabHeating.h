#pragma once
namespace Quelt::Interactables {

// Warms and cools all glasses of the lab, on the device that decides.
struct LabHeating {
  static void Boot();
};

}  // namespace Quelt::Interactables
