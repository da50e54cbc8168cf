/*
 * Sends a voice range to the network view of one player or of each living one, as a kept
 * RangeCall.
 */
#include "app/people/voice/PlayerAudioRangeChanger.h"

#include "app/people/players/PlayerNetworkSetup.h"

namespace {

void Tell(NetView* player, float metres) {
  if (player) player->Keep(PlayerNetworkSetup::RangeCall, metres);
}

}  // namespace

void PlayerAudioRangeChanger::ChangeAudioSourceRange(float metres, NetView* player) {
  PlayerNetworkSetup* mine = PlayerNetworkSetup::Instance.Get();
  // Needs a local player even when another one is named; ranges of 1 metre or less are dropped.
  if (metres > 1 && mine) Tell(player ? player : mine->node().Get<NetView>(), metres);
}

void PlayerAudioRangeChanger::ChangeAudioSourceRangeForAllPlayers(float metres) {
  for (const auto& player : PlayerNetworkSetup::Live.Get()) {
    if (player) Tell(player->node().Get<NetView>(), metres);
  }
}
