#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "app/network/poses/EditPose.h"
#include "base/Task.h"

class RuntimeMadeObject;

// Where a new thing comes.
struct SpawnSpot {
  std::optional<Quelt::Editing::EditPose> pose;  // none: before whoever places it
  bool readable = false;                         // its face is turned to them
  std::optional<Vector3> onFloor;                // it stands there
  Vector3 outwards = Up;                         // of that floor; of a wall, at which it hangs, into the room
  float size = 0;  // metres along its largest side, as QueltSpawnSizing says; 0: as it comes
};

// Puts what a tile of the toolbox offers into the space, for everybody in the room.
class TileSpawner {
 public:
  using EditPose = Quelt::Editing::EditPose;

  // As a click on the tile does: it stands on the floor where there is room, in a size that fits, and is selected.
  static Task<Ref<RuntimeMadeObject>> Place(ToolBoxBTN tile);
  // None where there is no room, and for kinds that nobody places. The properties are those of the new element.
  static Task<Ref<RuntimeMadeObject>> SpawnGameObject(ToolBoxBTN tile, SpawnSpot spot = {},
                                                      std::string properties = {});

  static bool IsFlat(ToolBoxBTN::mytype type);  // has a side that is read
  static EditPose UsualPose(ToolBoxBTN::mytype type);
  // What the element is, to be saved and to be told to everybody.
  static std::shared_ptr<IQueltRecord> NewRecord(const ToolBoxBTN& tile, const EditPose& pose,
                                                 const std::string& properties = {});

 private:
  static ElementsEnvironnement convertToElementsEnvironement(const EnvironementObject& model);
  static TPDocument NewDocument(const ToolBoxBTN& tile, const std::string& properties);
  static Lumiere NewLamp(const ToolBoxBTN& tile);
  static TPTexte NewWords(const ToolBoxBTN& tile);
};
