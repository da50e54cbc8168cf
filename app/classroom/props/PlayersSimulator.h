#pragma once
#include "engine/scene/Node.h"

// Fills a room with people for load tests: F3 brings more and more bodies of who plays here. Only the scene that is
// made for such tests has one.
class PlayersSimulator final : public Component {
 public:
  static constexpr const char* Scene = "LoadTestScene";
  int playersCount = 20;
  float avatarSpawnDelay = 0.5f;  // seconds after each

  void StartSimulation() { Run(Simulate()); }  // several runs go on side by side
  void OnFrame() override;

 private:
  Routine Simulate();
};
