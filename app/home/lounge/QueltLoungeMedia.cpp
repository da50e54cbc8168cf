/*
 * Plays a list of pictures and films on a mesh, fading through black between them. Advance only
 * picks the next item and sets switching_; OnFrame fades out and calls Show once the screen is
 * black. A picture is ready immediately, whereas a film sets waiting_ until Prepared or Failed is
 * called. showUntil_ is the time at which the next item is due.
 */
#include "app/home/lounge/QueltLoungeMedia.h"

#include "engine/scene/Clock.h"

void QueltLoungeMedia::OnStart() {
  material_ = Material::Of("Standard/Unlit");
  material_->SetColor({0, 0, 0, 1});
  if (auto* screen = node().Get<MeshRenderer>()) screen->SetMaterial(material_);
  // Advance divides by the number of items, so an empty list must not reach it.
  if (playlist.items.empty()) return SetEnabled(false);
  Advance();
}

void QueltLoungeMedia::Rest(bool rest) {
  // The wish is stored even when there is no prepared player yet; Prepared reads it later and
  // starts the film only if the screen is not at rest.
  if (rest == std::exchange(resting_, rest) || !player_ || !player_->IsPrepared()) return;
  rest ? player_->Pause() : player_->Play();
}

void QueltLoungeMedia::Advance() {
  switching_ = true;
  index_ = (index_ + 1) % static_cast<int>(playlist.items.size());
}

void QueltLoungeMedia::OnFrame() {
  const float goal = switching_ || waiting_ || resting_ ? 0 : 1, step = Clock::Delta() / FadeSeconds;
  fade_ += std::clamp(goal - fade_, -step, step);
  material_->SetColor({fade_, fade_, fade_, 1});
  if (switching_ && fade_ <= 0) {
    switching_ = false;
    Show();
  }
  if (resting_)
    showUntil_ += Clock::Delta();
  else if (!switching_ && !waiting_ && Clock::Time() >= showUntil_ && playlist.items.size() > 1)
    Advance();
}

void QueltLoungeMedia::Show() {
  const QueltLoungePlaylist::Item& item = playlist.items[static_cast<size_t>(index_)];
  // An item with neither picture nor film is thus due at once, and a longer list moves on from it.
  showUntil_ = Clock::Time();
  if (item.image) {
    if (player_) player_->Stop();
    material_->SetPicture(item.image);
    Fit(static_cast<float>(item.image->width()) / static_cast<float>(item.image->height()));
    showUntil_ += std::max(2.0f, item.seconds);
    return;
  }
  if (item.film.empty()) return;
  if (!player_) {
    player_ = node().Add<FilmPlayer>([this](FilmPlayer& made) {
      made.sound = FilmPlayer::Sound::None;
      made.longest = 960;
      made.prepared.Listen(this, &QueltLoungeMedia::Prepared);
      made.failed.Listen(this, &QueltLoungeMedia::Failed);
    });
  }
  player_->Stop();
  player_->address = item.film;
  player_->loop = playlist.items.size() == 1;
  waiting_ = true;
  player_->Prepare();
}

void QueltLoungeMedia::Prepared() {
  // Ignores a report that nobody waits for any more.
  if (!std::exchange(waiting_, false)) return;
  material_->SetPicture(player_->target);
  const bool known = player_->width() > 0 && player_->height() > 0;
  Fit(known ? static_cast<float>(player_->width()) / static_cast<float>(player_->height()) : 16.0f / 9);
  if (!resting_) player_->Play();
  const float seconds = playlist.items[static_cast<size_t>(index_)].seconds;
  // The item's own seconds come first, then the film's length, and 10 seconds if neither is known.
  showUntil_ = Clock::Time() + (seconds > 0 ? seconds : player_->length() > 0 ? player_->length() : 10);
}

void QueltLoungeMedia::Failed(std::string why) {
  Log::Warning("[QueltLoungeMedia] " + node().name + ": " + why);
  waiting_ = false;
  showUntil_ = Clock::Time();
}

// Fills the whole screen; what is too much is cut off evenly.
void QueltLoungeMedia::Fit(float pictured) {
  // On a screen of aspect 1.6, a picture of 2.0 shows 0.8 of its width, starting at 0.1.
  const Vector2 scale = pictured > aspect ? Vector2{aspect / pictured, 1} : Vector2{1, pictured / aspect};
  material_->SetTiling("_BaseMap", scale, {(1 - scale.x) / 2, (1 - scale.y) / 2});
}
