#pragma once
#include "app/interface/kit/LocText.h"
#include "app/making/documents/LibraryHeader.h"
#include "base/data/Record.h"

namespace Quelt::Interactables {

// A lab object of a kit, as whoever places the kit sees it: x to the right, z away from them, metres.
struct KitItem {
  std::string kind;
  float x = 0, y = 0, z = 0;
  float yaw = 0;              // degrees, to the right seen from above
  std::optional<Json> block;  // its set-up, see LabBlock
  FIELDS(kind, x, y, z, yaw, UnlessNull(block))
};

// A ready-made arrangement of lab objects: a station with its bench and all that stands on it.
struct KitDef : Creator::ILibraryDoc {
  static constexpr const char* Kind = "kits";
  Creator::LocText name;
  std::string category = "general";  // under which the catalogue lists it
  std::string thumb = "station";     // its picture
  std::vector<KitItem> items;        // in the order in which they are placed
  bool builtIn = false;
  FIELDS(id, name, category, thumb, items)

  std::string Name() const;  // in the user's language; else in English, else its id
};

}  // namespace Quelt::Interactables
