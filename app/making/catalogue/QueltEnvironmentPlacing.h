#pragma once
#include "app/backend/records/ToolBoxBTN.h"
#include "base/Math.h"
#include "base/Task.h"

class RuntimeMadeObject;

// Places whole rooms and landscapes around who places them: they stand where one comes in, and look ahead.
class QueltEnvironmentPlacing {
 public:
  static constexpr float Lift = 0.15f;  // metres
  static void Boot();                   // so does `TileSpawner`

 private:
  static bool Is(const ToolBoxBTN& tile);
  static Task<Ref<RuntimeMadeObject>> Place(ToolBoxBTN tile);
  static Task<> StandOn(Ref<RuntimeMadeObject> placed, Vector3 ahead);
};
