#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// The box of things that can be put into a world.
class ToolsGenerator final : public Component {
 public:
  static inline Only<ToolsGenerator> Instance;

  // ---- what can be placed
  std::vector<ToolBoxBTN> ObjectsInSpawnlist;
  Event<> TilesChanged;
  void GenerateUI(const ToolBoxBTN& tile);
  void InitDefaultModels();
  void TakeFeatures();  // their tiles, as they are now

  // What every space has. Rooms know it by its place in this list.
  struct defaultObj {
    std::string name, prefab;  // made from this, or
    std::string uniqueId;      // from this file of the backend
    ToolBoxBTN::mytype type = ToolBoxBTN::myobject;
  };
  std::vector<defaultObj> defaultObjects{{"Cube", "", "/assets/shapes/cube.glb"},
                                         {"Sphere", "", "/assets/shapes/sphere.glb"},
                                         {"Capsule", "", "/assets/shapes/capsule.glb"},
                                         {"Light", "", "", ToolBoxBTN::mylight},
                                         {"Text", "", "", ToolBoxBTN::mytext}};
  static std::string LinkOf(const defaultObj& object);  // empty where it has no file

  // Deletes all that was placed, a few at a time, as one thing to undo. The place in which it stood stays.
  void ClearAllObjects();

  void OnCreate() override;
  void OnStart() override;

 private:
  Routine Clear();
  bool clearing = false;
};
