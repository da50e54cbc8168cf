/*
 * Plays a film in a loop inside a screen's box, but only while it may be heard or seen from the
 * camera. Play builds the sound, the player and the picture and starts preparing; Ready sets the
 * shape and may start the film. OnLateFrame then brings in the picture, tries again after a
 * failure, and pauses or resumes.
 */
#include "app/activity/screens/ScreenFilm.h"

#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

ScreenFilm& ScreenFilm::Play(Box& frame, const std::string& link) {
  // Stays hidden until all parts are joined and the listeners are set; only then is it made active
  // and prepared.
  Node& node = frame.node().AddHiddenChild("Film");
  auto& sound = node.Add<SoundSource>();
  sound.spatial = 1;
  sound.minDistance = Near;
  sound.maxDistance = Far;
  sound.rollOff = SoundSource::RollOff::Linear;
  auto& player = node.Add<FilmPlayer>();
  player.sound = FilmPlayer::Sound::Source;
  player.source = sound;
  player.loop = true;
  QueltVideoPlayers::Aim(player, RuntimeMadeObject::FilmAddress(link));

  auto& film = node.Add<ScreenFilm>();
  film.film_ = player;
  film.picture_ = node.Add<TextureImage>();
  film.picture_->pointerTarget = false;
  film.picture_->SetColor({0, 0, 0, 1});
  film.shape_ = node.Add<AspectFitter>();
  // Holds until Ready knows the film's real size.
  film.shape_->SetMode(AspectFitter::Inside).SetAspect(16.0f / 9);
  player.prepared.Listen(&film, &ScreenFilm::Ready);
  player.failed.Listen(&film, [at = &film](std::string) { at->tryAgainAt_ = Clock::RealTime() + TryAgain; });
  node.SetActive(true);
  player.Prepare();
  return film;
}

void ScreenFilm::Ready() {
  if (film_->width() > 0 && film_->height() > 0)
    shape_->SetAspect(static_cast<float>(film_->width()) / static_cast<float>(film_->height()));
  if (Noticed()) film_->Play();
}

bool ScreenFilm::Noticed() const {
  const Camera* eye = Camera::Main();  // also that of a film of the space
  if (!eye) return true;
  const float away = Distance(eye->node().position(), node().position());
  // Nearer than Far the sound still carries, so the film plays even behind the viewer. Farther off
  // it must be within SeenFrom and in the camera's sight.
  if (away < Far) return true;
  Bounds glass;
  for (Vector3 corner : picture_->box().Corners()) glass.Add(corner);
  return away < SeenFrom && eye->sight().Sees(glass);
}

void ScreenFilm::OnLateFrame() {
  // The picture is black until the player has a target; white then lets the film's colours
  // through.
  if (film_->target && picture_->texture().Get() != film_->target.Get()) {
    picture_->SetTexture(film_->target);
    picture_->SetColor({1, 1, 1, 1});
  }
  // Zero means that no new try is due.
  if (tryAgainAt_ > 0 && Clock::RealTime() >= tryAgainAt_) {
    tryAgainAt_ = 0;
    film_->Prepare();
  }
  // Whether it is noticed is checked only every LookSeconds, and not before the film is prepared.
  if (Clock::RealTime() < nextLook_ || !film_->IsPrepared()) return;
  nextLook_ = Clock::RealTime() + LookSeconds;
  const bool noticed = Noticed();
  if (noticed == film_->playing()) return;
  noticed ? film_->Play() : film_->Pause();
}

}  // namespace Quelt::Creator
