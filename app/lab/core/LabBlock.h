#pragma once
#include "base/data/Record.h"

namespace Quelt::Interactables {

// The settings of a lab object: the values it starts with, and who may do what.
struct LabBlock {
  static constexpr const char* Kind = "lab";
  static constexpr const char *Shared = "shared", *Personal = "personal";              // ownership
  static constexpr const char *OneAtATime = "lock", *Together = "free";                // locking
  static constexpr const char *Real = "real", *Custom = "custom", *Hidden = "hidden";  // labelMode

  std::string kind;
  ByName<Json> values;         // by parameter; those that differ from the kind's
  ByName<std::string> access;  // by parameter: "h" hidden, "v" visible, "c" changeable
  ByName<std::string> who;     // by parameter: who may change it, see Who
  std::string ownership = Shared;
  std::string use = "all";  // who may use it, see Who
  std::string locking = OneAtATime;
  std::optional<std::string> movement;  // none: the kind's
  std::optional<bool> pickUp;           // none: the kind's
  std::string labelMode = Real;
  std::optional<std::string> label, info;
  std::string readings;  // see Readings
  FIELDS(kind, Named("p", values), Named("a", access), Named("w", who), Named("own", ownership), use,
         Named("lock", locking), Named("move", UnlessNull(movement)), Named("pick", UnlessNull(pickUp)), labelMode,
         UnlessNull(label), UnlessNull(info), Named("read", readings))
};

}  // namespace Quelt::Interactables
