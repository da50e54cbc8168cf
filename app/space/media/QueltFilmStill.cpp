/*
 * Opens films briefly, one after another, to leave a picture on their screens. Take puts a film in
 * the shared queue, QueltFilmStillTurns asks four times a second, and GiveTurn starts Capture for
 * the nearest film in view. A still goes from Idle to Queued, Working and Taken; a failure or
 * Abandon leads back to Idle, from where it can be queued again. The queue and the current worker
 * are shared by all stills, so the stage and the queue must change together.
 */
#include "app/space/media/QueltFilmStill.h"

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

// How far a film in view is, squared; none out of view. Without a camera all are equally near.
std::optional<float> Distance(const Node& film) {
  Camera* eye = Camera::Main();
  if (!eye) return 0;
  Vector3 seen = eye->ToScreen(film.position());
  Rect area = eye->Area();
  float x = (seen.x - area.x) / area.width, y = (seen.y - area.y) / area.height;
  // Behind the camera counts as out of view. At the sides a margin of a tenth of the screen is
  // allowed, so a film whose middle is just past the edge still counts.
  if (seen.z <= 0 || std::min(x, y) < -0.1f || std::max(x, y) > 1.1f) return {};
  return (film.position() - eye->node().position()).LengthSquared();
}

}  // namespace

void QueltFilmStill::Take(FilmPlayer* film, double seconds) {
  if (!film || film->playing()) return;
  if (auto* own = film->node().Get<QueltSpaceVideo>(); own && own->ShowStill()) return;
  QueltFilmStill& still = film->node().Need<QueltFilmStill>();
  // A film that waits, is being worked on or has its picture isn't queued a second time.
  if (*still.stage_ != Stage::Idle || !still.ActiveAndEnabled()) return;
  still.film_ = Ref<FilmPlayer>(film);
  still.seconds_ = seconds;
  still.stage_ = Stage::Queued;
  waiting->emplace_back(&still);
  QueltFilmStillTurns::Ensure();
}

void QueltFilmStill::Abandon() {
  // The stage is reset last, because Queued and Working read it.
  if (Queued()) std::erase(waiting.Get(), this);
  if (Working()) {
    if (*capture_) (*capture_)->Stop();
    // A stopped Capture never reaches its own clean-up, so it is done here.
    StopListening();
    if (film_) film_->SetTime(0);  // it is to begin at its beginning
  }
  if (!Taken()) stage_ = Stage::Idle;
}

void QueltFilmStill::GiveTurn() {
  // The turn is free again as soon as the current still leaves Working, by finishing or by
  // Abandon.
  if (current.Get() && current.Get()->Working()) return;
  if (PersistentLoadingCamera::CoverUp()) return;
  std::erase_if(waiting.Get(), [](const auto& still) {
    bool wanted = still && still->film_ && !still->film_->playing();
    // Back to Idle, or a later Take would think it still queued.
    if (still && !wanted) still->stage_ = Stage::Idle;
    return !wanted;
  });
  QueltFilmStill* nearest = nullptr;
  float least = 0;
  for (const auto& still : waiting.Get()) {
    std::optional<float> distance = Distance(still->node());
    // At equal distance the one queued later wins; without a camera that is the last in the queue.
    if (distance && (!nearest || *distance <= least)) {
      nearest = still.Get();
      least = *distance;
    }
  }
  // With no film in view they all stay queued until the next question.
  if (!nearest) return;
  std::erase(waiting.Get(), nearest);
  current = nearest;
  nearest->stage_ = Stage::Working;
  nearest->capture_ = nearest->Run(nearest->Capture());
}

void QueltFilmStill::StopListening() {
  if (!film_) return;
  film_->prepared.Stop(this);
  film_->failed.Stop(this);
  film_->seeked.Stop(this);
}

bool QueltFilmStill::Over(double until) const { return *done_ || !film_ || Clock::RealTime() > until; }

Routine QueltFilmStill::Capture() {
  if (QueltHitchRecorder::Watching()) QueltHitchRecorder::Mark("film still: " + node().name);
  done_ = false;
  // Listens before Prepare, so that an early answer isn't missed.
  film_->prepared.Listen(this, [this] { done_ = true; });
  film_->failed.Listen(this, [this](std::string) { done_ = true; });
  film_->seeked.Listen(this, [this] { done_ = true; });
  film_->Prepare();
  for (double until = Clock::RealTime() + Patience; !Over(until);) co_await NextFrame();
  // A failure and a timeout end the wait too, so only IsPrepared tells whether it went well.
  bool good = film_ && film_->IsPrepared();
  if (good) {
    done_ = false;
    // Stays 0.05 s short of the end: asked for second 10 of a 3-second film, it goes to 2.95. A
    // length of 0 gives 0.
    film_->SetTime(std::min(seconds_, std::max(film_->length() - 0.05, 0.0)));
    for (double until = Clock::RealTime() + Patience; !Over(until);) co_await NextFrame();
  }
  StopListening();
  if (film_) film_->Stop();  // the picture stays
  // A seek that runs out of time still counts as taken; a film that couldn't be prepared may be
  // tried again.
  stage_ = good ? Stage::Taken : Stage::Idle;
}

void QueltFilmStillTurns::Ensure() {
  if (!Scenes::Kept().Find("QueltFilmStillTurns")) Scenes::Kept().Add("QueltFilmStillTurns").Add<QueltFilmStillTurns>();
}

void QueltFilmStillTurns::OnFrame() {
  if (!QueltFilmStill::AnyWaiting() || Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + QueltFilmStill::AskSeconds;
  QueltFilmStill::GiveTurn();
}
