/*
 * Plays films and sounds in the preview. Build starts the loading of either, and Arrive or Fail
 * ends it. A film appears when Tick finds the player's target, and its seeks go one at a time:
 * wanted_ holds the newest goal, Send hands it to the player, and OnSeeked sends the next or lets
 * the player's own time count again. A sound plays from a source outside the panel, which Dispose
 * has to destroy; a Play that comes too early is remembered in wanted_ until the clip is there.
 */
#include "app/making/library/preview/QueltPreviewTimed.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltPaper.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {
constexpr double BeforeEnd = 0.05;  // seconds: at the very end there is nothing to see or hear
}

// ---- films

void QueltPreviewVideoStage::Build(Box& panel, const QueltTheme&) {
  Box& frame = Factory::Rect(panel, "Frame");
  Factory::Stretch(frame, 14);
  Factory::Size(frame).SetIgnored(true);
  Box& fitted = Factory::Rect(frame, "Fitted");
  shape_ = fitted.node().Add<AspectFitter>();
  // A guess that holds until the film is prepared and tells its real shape.
  shape_->SetMode(AspectFitter::Mode::Inside).SetAspect(16.0f / 9);
  Box& film = Factory::Rect(fitted, "Film");
  Factory::Stretch(film);
  screen_ = film.node().Add<TextureImage>([](TextureImage& made) {
    made.SetColor({1, 1, 1, 0});
    made.pointerTarget = false;
  });
  Busy(panel);
  if (Item.link.empty() || !Host) return Fail();
  FilmPlayer& player = QueltVideoPlayers::Make(*Host, "QueltPreviewVideo", true);
  player_ = player;
  player.loop = true;
  // The listeners are in place before Open, so that no early answer is missed.
  player.prepared.Listen(this, &QueltPreviewVideoStage::OnPrepared);
  player.seeked.Listen(this, &QueltPreviewVideoStage::OnSeeked);
  player.failed.Listen(this, [this](const std::string& why) {
    Log::Warning("[QueltPreviewVideoStage] " + why);
    Fail();
  });
  CacheSystem* files = CacheSystem::Instance.Get();
  const std::string here = files ? files->isFileExists(Item.link) : "";
  // A copy on the disk goes before the link.
  QueltVideoPlayers::Open(&player, here.empty() ? Item.link : here);
}

void QueltPreviewVideoStage::OnPrepared() {
  ready_ = true;
  // Without a height the division would fail, so the first shape stays.
  if (player_->height() > 0)
    shape_->SetAspect(static_cast<float>(player_->width()) / static_cast<float>(player_->height()));
  wanted_ = 0;  // its first picture
  Send();
}

void QueltPreviewVideoStage::Tick() {
  // The target can appear late or be exchanged for another, so it is compared in every frame. Only
  // now is there something to see, hence Arrive here and not in OnPrepared.
  if (screen_ && player_ && player_->target && screen_->texture() != player_->target) {
    screen_->SetTexture(player_->target);
    screen_->SetColor({1, 1, 1, 1});
    Arrive();
  }
  // A player that doesn't report the end of a seek would block all later ones; after SeekPatience
  // it counts as done.
  if (seeking_ && ::Clock::RealTime() - sentAt_ > SeekPatience) OnSeeked();
}

void QueltPreviewVideoStage::Play() {
  if (ready_ && player_) player_->Play();
}
void QueltPreviewVideoStage::Pause() {
  if (player_) player_->Pause();
}

void QueltPreviewVideoStage::Seek(float share) {
  if (!ready_ || !player_ || Length() <= 0) return;
  const double target = Length() * Clamp01(share);
  // Drops a repeat of the goal just sent, if none is waiting. Within a second of seeking to 10.00,
  // a wish for 10.03 is ignored, and one for 10.20 is carried out.
  if (!wanted_ && last_ && std::abs(target - *last_) < BeforeEnd && ::Clock::RealTime() - sentAt_ < 1) return;
  wanted_ = shown_ = target;
  // During a seek only the newest goal is kept. Dragging over 3, 4 and 5 seconds while 3 is on its
  // way sends 3 and then 5.
  if (!seeking_) Send();
}

void QueltPreviewVideoStage::Send() {
  if (!wanted_ || !player_) return;
  seeking_ = true;
  sentAt_ = ::Clock::RealTime();
  last_ = std::exchange(wanted_, std::nullopt);
  // The end of a film of 10 seconds becomes 9.95. One shorter than the margin goes to 0, not
  // below.
  player_->SetTime(std::min(*last_, std::max(Length() - BeforeEnd, 0.0)));
}

void QueltPreviewVideoStage::OnSeeked() {
  seeking_ = false;
  if (wanted_)
    Send();
  else
    shown_.reset();
}

// While a seek is under way the goal is reported, so that the slider doesn't jump back to the old
// time.
double QueltPreviewVideoStage::At() { return shown_ ? *shown_ : player_ ? player_->time() : 0; }
float QueltPreviewVideoStage::Progress() {
  return ready_ && Length() > 0 ? Clamp01(static_cast<float>(At() / Length())) : -1;
}

std::string QueltPreviewVideoStage::Facts() {
  if (Failed()) return QueltLoc::Get("preview.failed");
  if (!ready_ || !player_) return QueltLoc::Get("preview.loading");
  return QueltLoc::Get("preview.factsVideo", {player_->width(), player_->height(), Clock(player_->length())});
}

void QueltPreviewVideoStage::Dispose() {
  QueltPreviewStage::Dispose();
  QueltVideoPlayers::Discard(player_.Get(), true);
}

// ---- sounds

void QueltPreviewAudioStage::Build(Box& panel, const QueltTheme& theme) {
  tint_ = QueltPaper::Legible(panel.node(), QueltObjectKinds::Colour(QueltObjectKinds::Kind::Audio, &theme));
  mark_ = Mark(panel, "graphic_eq_lg", tint_, 96);
  picture_ = Factory::Rect(panel, "Picture").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  picture_->SetKeepsAspect(true).SetEnabled(false);
  picture_->box().SetAnchors({0.08f, 0.2f}, {0.92f, 0.94f}).SetSizeDelta({0, 0}).SetAnchoredPosition({0, 0});
  Factory::Size(*picture_).SetIgnored(true);
  picture_->pictured.Listen(this, &QueltPreviewAudioStage::OnPictured);
  Label& busy = Busy(panel);
  busy.box().SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeDelta({0, 24}).SetAnchoredPosition({0, -78});
  Load().Forget();
}

Task<> QueltPreviewAudioStage::Load() {
  ApiConnection* backend = ApiConnection::Instance.Get();
  if (!backend || Item.link.empty()) co_return Fail();
  // The node belongs to the kept scene and not to the panel, so it doesn't go with the window by
  // itself.
  source_ = Scenes::Kept().Add("QueltPreviewAudio").Add<SoundSource>();
  auto answer = co_await backend->getAudioFromLink(Item.link);
  // Dispose destroys the source, so an empty source_ after a wait means that the preview has been
  // closed.
  if (!source_) co_return;
  // A file has to be read before one knows that it is no sound.
  while (answer && answer->clip && answer->clip->state() == SoundClip::State::Loading) {
    co_await NextFrame();
    if (!source_) co_return;
  }
  if (!answer || !answer->clip || answer->clip->state() == SoundClip::State::Failed) {
    Log::Warning("[QueltPreviewAudioStage] " + (answer ? Item.link + " is no sound" : answer.why));
    co_return Fail();
  }
  source_->clip = answer->clip;
  Arrive();
  // A poster is used as it is; otherwise the preview hook, if one is set, is asked to fill the
  // picture.
  if (Item.poster)
    picture_->SetSprite(Item.poster);
  else if (*FilePreview::show)
    (*FilePreview::show)(Item.link, *picture_, QueltPreviewRequest::Kind::Audio);
  // Carries out a Play pressed during the loading, unless Pause has taken it back since.
  if (wanted_) source_->Play();
}

// In the place of the sign.
void QueltPreviewAudioStage::OnPictured() {
  const bool pictured = bool(picture_->sprite());
  picture_->SetEnabled(pictured);
  mark_->node().SetActive(!pictured);
}

void QueltPreviewAudioStage::Tick() {
  if (!mark_) return;
  // Swings between 0 and 1, so the sign's alpha moves between 0.65 and 1 while sound plays, with a
  // peak about once a second. At rest it stays at 0.45.
  const auto swing = static_cast<float>(std::abs(std::sin(3 * ::Clock::RealTime())));
  mark_->SetColor(tint_.WithAlpha(Playing() ? swing * 0.35f + 0.65f : 0.45f));
}

void QueltPreviewAudioStage::Play() {
  wanted_ = true;
  if (Ready()) source_->Play();
}
void QueltPreviewAudioStage::Pause() {
  wanted_ = false;
  if (source_) source_->Pause();
}

float QueltPreviewAudioStage::Progress() { return Length() > 0 ? Clamp01(static_cast<float>(At() / Length())) : -1; }
void QueltPreviewAudioStage::Seek(float share) {
  // Seeking to the end of 30 seconds gives 29.95. The outer bound of 0 is for sounds shorter than
  // the margin.
  if (Ready()) source_->SetTime(std::max(std::min(Length() * Clamp01(share), Length() - BeforeEnd), 0.0));
}

std::string QueltPreviewAudioStage::Facts() {
  if (Failed()) return QueltLoc::Get("preview.failed");
  if (!Ready()) return QueltLoc::Get("preview.loading");
  const SoundData& sound = *source_->clip->data();
  const std::string channels = QueltLoc::Plural("preview.channels", sound.channels, {sound.channels});
  // The rate is given in thousands: 44100 becomes 44.1.
  return QueltLoc::Get("preview.factsAudio", {Clock(Length()), sound.rate / 1000.0, channels});
}

void QueltPreviewAudioStage::Dispose() {
  QueltPreviewStage::Dispose();
  // There is no source if Load gave up before making one.
  if (!source_) return;
  source_->Stop();
  Destroy(source_->node());
}
