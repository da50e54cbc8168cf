#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// The box of things that can be put into a world. It also brings what was saved of the world: asks for its record, and
// has it placed.
class ToolsGenerator final : public Component {
 public:
  static inline Only<ToolsGenerator> Instance;

  std::vector<ToolBoxBTN> ObjectsInSpawnlist;
  void GenerateUI(const ToolBoxBTN& tile) { ObjectsInSpawnlist.push_back(tile); }

  // What comes with the program. Rooms know it by its place in this list.
  struct defaultObj {
    std::string name, prefab;
  };
  std::vector<defaultObj> defaultObjects;

  void LoadObjects();

  void OnCreate() override;
  void OnStart() override;

 private:
  Routine Load();
  int getDataFailures = 0;
};
