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
  WorldPlan::AddAt(node(), "Garden", WorldPlan::Place("zones", "tunnel to the end")).Add<OwnZone>([&](OwnZone& zone) {
    zone.reach = 1.4f;
    zone.Entered.Listen(this, [] {
      if (LevelManager::Instance->GetCurrentLevel() == Levels::level3) LevelManager::Instance->Say("out");
    });
  });
}
