#pragma once
#include "app/lab/core/LabKinds.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Interactables {

// The rules of the lab in one scene.
struct LabSceneSettings {
  static constexpr const char* Block = "labScene";
  std::string readings = Readings::Always;  // for objects and stations that have no rule of their own
  bool safety = true;                       // hot glass burns, and glass may crack
  bool goggles = true;                      // needed for what is corrosive
  bool peopleBlock = false;                 // people stand in the way of light
  std::vector<std::string> substances;      // offered here; none: all
  std::optional<Json> carried;              // the scene's own substances and reactions
  bool keepState = false;                   // the lab is found as it was left
  FIELDS(Named("read", readings), safety, goggles, peopleBlock, Named("subs", substances),
         Named("carry", UnlessNull(carried)), Named("keep", keepState))
};

// Each scene has its own settings; without any, the usual ones hold.
class LabScene {
 public:
  static const LabSceneSettings& Settings();
  static inline PerRun<Event<>> Changed;  // they are others now, also in another scene
  // Saves the differences from `Settings()`, for everybody.
  static void Save(const LabSceneSettings& changed);
  static uint32_t PeopleMask();  // the layers of people's bodies

  static void Boot();
};

}  // namespace Quelt::Interactables
