/*
 * Makes film players on hidden child nodes, starts them with an address and takes them down again.
 */
#include "app/space/pictures/QueltVideoPlayers.h"

FilmPlayer& QueltVideoPlayers::Make(Node& parent, std::string name, bool sound, const Own<Texture>& target) {
  return parent.AddHiddenChild(std::move(name)).Add<FilmPlayer>([&](FilmPlayer& player) {
    player.sound = sound ? FilmPlayer::Sound::Direct : FilmPlayer::Sound::None;
    player.target = target;
  });
}

void QueltVideoPlayers::Open(FilmPlayer* player, std::string address) {
  if (!player) return;
  player->address = std::move(address);
  player->node().SetActive(true);
  player->Prepare();
}

void QueltVideoPlayers::Discard(FilmPlayer* player, bool freeTexture) {
  if (!player) return;
  player->Stop();
  // The player lets go of its texture before the texture ends. Without freeTexture it is left as
  // it is for whoever else uses it.
  Own<Texture> target = std::exchange(player->target, nullptr);
  if (target && freeTexture) target->End();
  Destroy(player->node());
}
