/*
 * Sets up film players on hidden children, points them at an address, opens them and takes them
 * down again. Make leaves the node hidden; Open sets the address first, then activates the node
 * and prepares the film. An address that KeptFiles refuses is emptied on the way.
 */
#include "app/files/pictures/QueltVideoPlayers.h"

#include "app/backend/client/Online.h"
#include "base/Log.h"
#include "rooms/web/KeptFiles.h"

FilmPlayer& QueltVideoPlayers::Make(Node& parent, std::string name, bool sound, const Own<Texture>& target) {
  return parent.AddHiddenChild(std::move(name)).Add<FilmPlayer>([&](FilmPlayer& player) {
    player.sound = sound ? FilmPlayer::Sound::Direct : FilmPlayer::Sound::None;
    player.target = target;
  });
}

void QueltVideoPlayers::Aim(FilmPlayer& player, std::string address) {
  if (!address.empty() && !KeptFiles::MayOpen(address)) {
    Log::Warning("[QueltVideoPlayers] " + address + " is not on the web; not played.");
    address.clear();
  }
  const Online::Place& backend = Online::Backend();
  player.certificate =
      !backend.address.empty() && address.starts_with(backend.address) ? backend.certificate.string() : "";
  // Moved last, since the choice of certificate above still reads it.
  player.address = std::move(address);
}

void QueltVideoPlayers::Open(FilmPlayer* player, std::string address) {
  if (!player) return;
  Aim(*player, std::move(address));
  player->node().SetActive(true);
  player->Prepare();
}

void QueltVideoPlayers::Discard(FilmPlayer* player, bool freeTexture) {
  if (!player) return;
  player->Stop();
  // Taken off the player before its node is destroyed. Pass freeTexture only if nobody else still
  // shows the target, as it ends here.
  Own<Texture> target = std::exchange(player->target, nullptr);
  if (target && freeTexture) target->End();
  Destroy(player->node());
}
