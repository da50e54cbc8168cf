/*
 * Decides whether the local user may lead the room, from rights to the scene or, in a ready-made
 * space, from being master client.
 */
#include "app/room/Leading.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/network/Multiplayer.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Scene.h"

bool Leading::InReadyMadeSpace() {
  const std::vector<std::string> all = FurnishedSpace::Names();
  return std::ranges::find(all, Scenes::Active().name) != all.end();
}

bool Leading::May() {
  // Outside a room nobody leads, whatever rights they hold.
  if (!Multiplayer::InRoom()) return false;
  const ScenePermissionService& may = ScenePermissionService::Instance();
  return may.CanHost() || may.canEditScene || may.canEditScenarios ||
         (Multiplayer::Client().IsMaster() && InReadyMadeSpace());
}
