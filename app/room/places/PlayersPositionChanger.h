#pragma once
#include "app/network/NetView.h"
#include "base/Task.h"

// An area in which a class can gather.
struct PositionChanger {
  std::string sceneName;           // what it is called
  Ref<Node> spawnPositionsParent;  // its children say where people stand
};

// Gathers everybody in the room in one area. The last call counts, also for who comes later.
class PlayersPositionChanger final : public Component {
 public:
  std::vector<PositionChanger> scenesSpawnPoints;

  void ChangePlayerPosition(const std::string& sceneName);
  void OnCreate() override;
  // Takes the person here to a place of their own in an area, whose children say where people stand.
  static Task<> BringMe(Ref<Node> area);

  // The places for so many people: those of the area first, then free floor around them. The same on every device, so
  // that each person takes their own.
  static std::vector<Vector3> Places(const Node& area, size_t count);

 private:
  void RPC_ChangeSpawnPosition(const std::string& sceneName);
  Task<> Go();
  static Vector3 MyPlace(const Node& area);
  std::string wanted_;
  bool going_ = false;
};
