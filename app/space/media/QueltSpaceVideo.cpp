/*
 * Gives the film player of a node the address of its film and shows a still until the film is
 * played. OnCreate tries to set the address, OnStart puts up the still, and Play tries the address
 * once more, because the service may not have been known at first.
 */
#include "app/space/media/QueltSpaceVideo.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "base/Log.h"
#include "rooms/web/UrlPart.h"

std::string QueltVideoServer::Root() {
  const ApiConnection* backend = ApiConnection::Instance.Get();
  return backend && !backend->ObjectsDomain.empty() ? backend->ObjectsDomain + "Videos/" : "";
}

std::string QueltVideoServer::UrlFor(const QueltVideo* film) {
  const std::string folder = Root();
  // Empty if the film, its file name or the service's folder is lacking; Aim takes that as not
  // ready.
  return !film || film->file.empty() || folder.empty() ? "" : folder + UrlPart(film->file);
}

bool QueltSpaceVideo::Aim() {
  FilmPlayer* player = Player();
  if (!player) return false;
  // An address that the player already has is kept.
  if (player->address.empty()) QueltVideoPlayers::Aim(*player, QueltVideoServer::UrlFor(&Video));
  return !player->address.empty();
}

void QueltSpaceVideo::OnCreate() {
  // Switched off so that the film waits for Play and the still can be seen.
  if (Player()) Player()->playOnStart = false;
  if (!Aim())
    Log::Warning("[QueltSpaceVideo] " + node().name + ": no address for " +
                 (Video.file.empty() ? "(no card)" : Video.file) + " yet.");
}

bool QueltSpaceVideo::ShowStill() {
  FilmPlayer* player = Player();
  if (!player || !HasStill() || player->playing()) return false;
  player->target = Video.still;
  return true;
}

void QueltSpaceVideo::Play() {
  FilmPlayer* player = Player();
  if (!player || !Aim()) return;
  // A target other than the still is left alone.
  if (player->target == Video.still) player->target = nullptr;  // the film's own pictures have another size
  player->Play();
}
