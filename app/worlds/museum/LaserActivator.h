#pragma once
#include "app/worlds/WorldState.h"
#include "app/worlds/museum/LaserState.h"
#include "engine/scene/Node.h"

class LaserBeam;

// The switch of the laser demonstration. Whoever stands near it turns the beam on and off for everybody.
class LaserActivator final : public Component {
 public:
  static constexpr float SwitchReach = 4;  // metres

  bool isActive() const { return game_->on; }
  const LaserBeam& Beam() const { return *laser_; }
  void Toggle();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void AddBlocks();
  void ActivateLaser(RoomPlayer* by, const std::string& on);
  void Follow();
  WorldState<LaserState> game_{"laser"};
  Ref<LaserBeam> laser_;
};
