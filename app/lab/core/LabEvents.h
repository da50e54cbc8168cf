#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// What happens in the lab, for blocks and panels. Each is raised on the device of who did it, once it is decided.
struct LabEvents {
  using Player = LabObject::Player;
  static inline PerRun<Event<LabObject&, const std::string&, Player>> ParamChanged;  // its key
  static inline PerRun<Event<LabObject&>> Used;                                      // for what it is there
  static inline PerRun<Event<LabObject&>> Reset;                                     // on every device
  static inline PerRun<Event<>> AccessChanged;                              // on every device: who uses or owns what
  static inline PerRun<Event<const std::string&, Player>> Claimed;          // the claim's id
  static inline PerRun<Event<LabObject&, const std::string&>> GasReaction;  // where the gas went, and the reaction
};

}  // namespace Quelt::Interactables
