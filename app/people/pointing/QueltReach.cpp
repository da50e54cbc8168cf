#include "app/people/pointing/QueltReach.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"

bool QueltReach::Within(Vector3 point, float metres) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  for (const Node* from : {QueltViewer::Eye(), player ? &player->node() : nullptr}) {
    if (from && Distance(from->position(), point) <= metres) return true;
  }
  return false;
}
