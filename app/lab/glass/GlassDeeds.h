#pragma once
#include "app/lab/glass/LabContainer.h"

namespace Quelt::Interactables {

// How the contents of glasses change: people and scripts say what they pour, the deciding device works out what comes
// of it. Whoever asked then raises the events of LabContainer.
struct GlassDeeds {
  // `glasses`: who gives first, who receives last.
  static void Ask(const std::vector<LabContainer*>& glasses, std::string_view name, Json with, LabContainer::As who);
  static void Boot();
};

}  // namespace Quelt::Interactables
