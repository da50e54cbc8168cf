#pragma once
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

// Brings the person who plays here into the room, at one of the scene's places.
class SpawnManager final : public Component {
 public:
  static inline Only<SpawnManager> Instance;
  struct Place {
    Vector3 position;
    float heading = 0;
  };
  std::vector<Place> spawnPositions;
  Place spawnPosition;

  void SpawnPlayer();
  void OnCreate() override;
  void OnStart() override { SpawnPlayer(); }

 private:
  Task<> SpawnLocalPlayer();
};
