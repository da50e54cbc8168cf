/*
 * Sets up two zones from the plan: the tunnel brings whoever enters it to the "level 3" place, the
 * garden says "out" to the LevelManager. Both ask for the level at the moment of entering and do
 * nothing unless it is level 3.
 */
#include "app/worlds/escape/TeleportTunnel.h"

#include "app/room/places/PlayersPositionChanger.h"
#include "app/worlds/OwnZone.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"

void TeleportTunnel::OnCreate() {
  Node& target = node().AddChild("Target");
  WorldPlan::AddAt(target, "Place", WorldPlan::Place("levels", "level 3"));
  WorldPlan::AddAt(node(), "Tunnel", WorldPlan::Place("zones", "tunnel to level 3")).Add<OwnZone>([&](OwnZone& zone) {
    zone.reach = 0.7f;
    zone.Entered.Listen(this, [&target] {
      if (LevelManager::Instance->GetCurrentLevel() == Levels::level3)
        PlayersPositionChanger::BringMe(Ref<Node>(target)).Forget();
    });
  });
  // As wide as the gate, and all of it outside: whoever waits at the closed gate isn't in it yet.
  constexpr float Garden = 4, FromGate = 0.3f;
  FurnishedSpace::Place out = WorldPlan::Place("zones", "tunnel to the end");
  // The middle moves 3.7 m along the world's Forward, however the place is turned; with a reach of
  // 4 the zone starts 0.3 m behind it.
  out.position += Forward * (Garden - FromGate);
  WorldPlan::AddAt(node(), "Garden", out).Add<OwnZone>([&](OwnZone& zone) {
    zone.reach = Garden;
    zone.Entered.Listen(this, [] {
      if (LevelManager::Instance->GetCurrentLevel() == Levels::level3) LevelManager::Instance->Say("out");
    });
  });
}
