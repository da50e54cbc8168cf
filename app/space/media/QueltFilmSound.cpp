/*
 * Works out how loud a film is for the local player: full volume up to near, then fading evenly to
 * silence at reach.
 */
#include "app/space/media/QueltFilmSound.h"

#include "app/people/players/PlayerNetworkSetup.h"

float QueltFilmSound::Heard(Vector3 point, float volume, bool spatial, float near, float reach) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (!spatial || !player) return volume;
  float distance = Distance(player->node().position(), point);
  // With near 2 and reach 10, a player 6 away hears half the volume. The 0.01 keeps the divisor
  // above zero when reach isn't beyond near.
  return volume * (1 - Clamp01((distance - near) / (std::max(reach, near + 0.01f) - near)));
}
