#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "app/network/poses/EditPose.h"
#include "base/PerRun.h"
#include "base/Task.h"

class RuntimeMadeObject;

// Where a new thing comes.
struct SpawnSpot {
  std::optional<Quelt::Editing::EditPose> pose;  // none: before whoever places it
  bool readable = false;                         // its face is turned to them
  std::optional<Vector3> onFloor;                // it stands there,
  bool nearby = false;                           // or near there, if it needs more room
  Vector3 outwards = Up;                         // of that floor; of a wall, at which it hangs, into the room
  float size = 0;  // metres along its largest side, as QueltSpawnSizing says; 0: as it comes
};

// Puts what a tile of the toolbox offers into the space, for everybody in the room.
class TileSpawner {
 public:
  using EditPose = Quelt::Editing::EditPose;

  enum class As : uint8_t { Thing, Around, Sky };  // pictures and films also as a ball in which one stands, or far away
  // As a click on the tile does, in the toolbox and in the catalogue: it stands on the floor where there is room, in a
  // size that fits, and is selected.
  static Task<Ref<RuntimeMadeObject>> Place(ToolBoxBTN tile, As as = As::Thing, std::optional<SpawnSpot> at = {});
  // Whole rooms come around who places them. None: it isn't one.
  using Surround = std::optional<Task<Ref<RuntimeMadeObject>>> (*)(const ToolBoxBTN&);
  static inline PerRun<Surround> surround{nullptr};
  // None where there is no room, and for kinds that nobody places. The properties are those of the new element; empty:
  // those of its tile.
  static Task<Ref<RuntimeMadeObject>> SpawnGameObject(ToolBoxBTN tile, SpawnSpot spot = {},
                                                      std::string properties = {});

  static bool IsFlat(ToolBoxBTN::mytype type);  // has a side that is read
  static EditPose UsualPose(ToolBoxBTN::mytype type);
  // The record of the new element, to be saved and told to everybody.
  static std::shared_ptr<IQueltRecord> NewRecord(const ToolBoxBTN& tile, const EditPose& pose,
                                                 const std::string& properties = {});

 private:
  static ElementsEnvironnement convertToElementsEnvironement(const EnvironementObject& model);
  static TPDocument NewDocument(const ToolBoxBTN& tile, const std::string& properties);
  static Lumiere NewLamp(const ToolBoxBTN& tile);
  static TPTexte NewWords(const ToolBoxBTN& tile);
};
