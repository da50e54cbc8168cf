/*
 * Picks a place in the scene and spawns the local player there. OnStart leads to SpawnPlayer,
 * which starts SpawnLocalPlayer and doesn't wait for it. The chosen spawnPosition stays in the
 * component, where the rescue from falling reads it again.
 */
#include "app/people/arriving/SpawnManager.h"

#include "app/backend/session/UserData.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

void SpawnManager::OnCreate() {
  // A second manager removes its whole node and leaves the first in charge.
  if (Instance.Get()) return Destroy(node());
  Instance = this;
}

void SpawnManager::SpawnPlayer() {
  // Without places in the list, spawnPosition keeps the value it had.
  if (!spawnPositions.empty()) {
    spawnPosition =
        spawnPositions[static_cast<size_t>(Random::Shared().Below(static_cast<int>(spawnPositions.size())))];
  }
  if (VirtualWorldManager::Stays() && BundleSpawner::Instance.Get()) SpawnLocalPlayer().Forget();
}

// The room opens when they are there.
Task<> SpawnManager::SpawnLocalPlayer() {
  // Lives as long as this coroutine, so the wait ends on each way out, also when the spawn fails.
  const RoomOpening::Wait wait("your player");
  co_await QueltAvatarAccount::WaitForFresh(60, 3);
  UserData* user = UserData::Instance.Get();
  RoomList data{QueltAvatarDefaults::OrDefault(user ? user->avatarLink : ""), true,
                static_cast<uint8_t>(DeviceManager::IsHeadset())};
  const Quaternion facing = Quaternion::Euler({0, spawnPosition.heading, 0});
  Ref<Node> player;
  // Each time that the line drops meanwhile, they come once it is back.
  while (!player && !Ended() && VirtualWorldManager::Stays()) {
    Own<JoinedRoom> room(Multiplayer::Client().room());
    if (room) player = co_await BundleSpawner::Instance->SpawnObject("PC/Player", spawnPosition.position, facing, data);
    // No player although the room is still the same: the spawn itself failed, and trying again is
    // given up. If the room was lost or replaced meanwhile, the loop goes round again in the next
    // frame.
    if (room && room == Multiplayer::Client().room()) break;
    co_await NextFrame();
  }
  // The component may have ended during the waits, so this comes before anything more is done with
  // the player.
  if (Ended()) co_return;
  if (auto* setup = player ? player->Get<PlayerNetworkSetup>() : nullptr) setup->HoldEntryUntilDressed();
  QueltEntryClock::Mark(player ? "your player spawned" : "your player could not be spawned");
}
