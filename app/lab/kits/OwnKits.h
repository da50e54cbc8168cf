#pragma once
#include "app/lab/kits/KitDef.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Interactables {

class LabStation;

// The kits that the user has made of stations. The backend keeps them, so they are there in every scene.
struct OwnKits {
  using Store = Creator::QueltLibraryStore<KitDef>;
  static Store& Library();
  // The station with all that stands on it, as it is set up. Tells the user whether it was kept.
  static void Save(const LabStation& station, const std::string& title);
  static KitDef Of(const LabStation& station, const std::string& title);
  static void Boot();
};

}  // namespace Quelt::Interactables
