/*
 * Registers a step for the time before the first scene that puts the realtime, room people,
 * friends and runner components, in this order, on one kept node.
 */
#include "app/backend/client/QueltRealtime.h"
#include "app/together/friends/QueltFriends.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Social;

void StartTogetherFriends(Start& start) {
  start.BeforeFirstScene([] {
    Node& node = Scenes::Kept().Add("QueltFriends");
    node.Add<Quelt::Realtime::QueltRealtime>();
    node.Add<QueltRoomPeople>();
    node.Add<QueltFriends>();
    node.Add<QueltSocialRunner>();
  });
}
