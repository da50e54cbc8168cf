/*
 * Finds or makes a small picture for a link and puts it on an image. A request is answered at once
 * from memory or disk; otherwise it joins a queue that a single coroutine works through, trying
 * the backend's picture first and then the downloaded file. The wanted_ map holds the link each
 * image asked for last, so a result that comes too late is dropped.
 */
#include "app/making/library/preview/QueltThumbnails.h"

#include "app/backend/client/Online.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/Davinci.h"
#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/files/MediaFile.h"
#include "engine/render/Blit.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "engine/sound/SoundPicture.h"

namespace {

constexpr float Yaw = -28, Pitch = 12, Zoom = 0.95f;
constexpr int AnswerSeconds = 30;  // for a picture of the backend: all others wait for it

// Nothing but one colour.
bool Blank(const Pixels& picture) {
  // One pixel in 16 is compared with the first, in all four channels: at most 4095 comparisons for
  // 256 by 256. A picture of 16 pixels or fewer never enters the loop and counts as blank.
  const auto pixel = [&](size_t at) { return std::span(picture.rgba).subspan(at * 4, 4); };
  for (size_t at = 16; at * 4 < picture.rgba.size(); at += 16) {
    if (!std::ranges::equal(pixel(at), pixel(0))) return false;
  }
  return true;
}

std::string Png(const Pixels& picture) {
  const std::vector<uint8_t> file = picture.EncodePng();
  return {file.begin(), file.end()};
}

}  // namespace

QueltThumbnails& QueltThumbnails::Now() {
  static PerRun<Own<QueltThumbnails>> now;
  if (!*now) now = ::Make<QueltThumbnails>();
  return **now;
}

std::string QueltThumbnails::Folder() { return Files::Data() + "/thumbs"; }
// The hash makes a name of fixed length from whatever characters the link has. A film's frame gets
// its own ending, so it never shares a file with another picture of the same link.
std::string QueltThumbnails::File(const std::string& link, bool video) {
  return Folder() + "/" + Davinci::CreateMD5(link) + (video ? "_f.png" : ".png");
}

// ---- asking

void QueltThumbnails::Show(const std::string& link, Image& target, Kind kind) {
  // An empty link cancels: without its entry, a picture still on its way to this image is turned
  // away in Apply.
  if (link.empty()) return (void)Now().wanted_.erase(target.node().id());
  Now().Add({link, target, target.sprite(), kind});
}

void QueltThumbnails::Known(const std::string& link, const std::string& picture) {
  if (link.empty()) return;
  if (picture.empty())
    Now().onBackend_.erase(link);
  else
    Now().onBackend_[link] = picture;
}

void QueltThumbnails::Store(const std::string& link, const std::string& bytes) {
  // The bytes are written as they came and decoded only when Read needs them. Memory is left
  // alone, so a picture already remembered there goes on being used.
  if (link.empty() || bytes.empty()) return;
  if (!Files::Write(File(link, false), bytes)) Log::Warning("[QueltThumbnails] could not save: " + Files::WhyNot());
}

void QueltThumbnails::Add(Want want) {
  // Has to come before the lookups, since Apply refuses a picture unless this entry names its
  // link.
  wanted_[want.target->node().id()] = want.link;
  Own<Sprite> known = Recall(want.link);
  if (!known) known = Read(want.link, want.kind == Kind::Video);
  if (known) return Apply(want, known);
  // Only the queue is closed to a link that failed too often. The lookups above still run, so a
  // picture that reaches the disk later is shown.
  if (tried_[want.link] >= Attempts) return;
  waiting_.push_back(std::move(want));
  if (!working_) Work().Forget();
}

void QueltThumbnails::Apply(const Want& want, const Own<Sprite>& sprite) {
  if (!want.target || !sprite || want.target->sprite() != want.before) return;
  const auto asked = wanted_.find(want.target->node().id());
  if (asked == wanted_.end() || asked->second != want.link) return;
  // The request is answered; a second result for the same image and link now finds no entry.
  wanted_.erase(asked);
  want.target->SetSprite(sprite);
  want.target->SetEnabled(true);
}

// ---- what is at hand

Own<Sprite> QueltThumbnails::Recall(const std::string& link) {
  const auto known = made_.find(link);
  if (known == made_.end()) return nullptr;
  // shows_ only grows and serves as a clock: a fresh stamp puts this entry last in line for
  // removal in Remember.
  known->second.shown = ++shows_;
  return known->second.sprite;
}

Own<Sprite> QueltThumbnails::Remember(const std::string& link, const Pixels& picture) {
  auto sprite = ::Make<Sprite>(::Make<Texture>(picture));
  sprite->name = "QueltThumb";
  made_[link] = {sprite, ++shows_};
  // At 161 entries the one with the lowest stamp goes: of 5, 9 and 12, the 5. The new entry has
  // the highest stamp and so stays.
  while (made_.size() > RememberAtMost)
    made_.erase(std::ranges::min_element(made_, {}, [](const auto& one) { return one.second.shown; }));
  return sprite;
}

Own<Sprite> QueltThumbnails::Read(const std::string& link, bool video) {
  const std::string path = File(link, video);
  const auto bytes = Files::Exists(path) ? Files::Read(path) : std::nullopt;
  Pixels picture;
  // Decode answers with an empty text on success. An unreadable file counts as none, so callers go
  // on to make the picture anew.
  if (!bytes || !Pixels::Decode({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, picture).empty())
    return nullptr;
  return Remember(link, picture);
}

Own<Sprite> QueltThumbnails::Keep(const std::string& link, const Pixels& picture, bool video) {
  // A blank picture is neither remembered nor written, so the caller sees a failure and may try
  // again.
  if (Blank(picture)) return nullptr;
  Own<Sprite> sprite = Remember(link, picture);
  const std::string path = File(link, video);
  if (!Files::Write(path, Png(picture))) Log::Warning("[QueltThumbnails] could not save: " + Files::WhyNot());
  if (video)
    Files::Remove(File(link, false));
  else
    Photographed.Get()(link, path);
  return sprite;
}

// ---- bringing the others, one at a time

Task<> QueltThumbnails::Work() {
  working_ = true;
  while (!waiting_.empty()) {
    // Taken off the queue before the wait, because Add may push to waiting_ while Bring is
    // suspended.
    Want next = std::move(waiting_.front());
    waiting_.pop_front();
    if (next.target) co_await Bring(std::move(next));
  }
  working_ = false;
}

Task<> QueltThumbnails::Bring(Want want) {
  // Looked up once more: an earlier want for the same link may have made the picture while this
  // one was queued.
  Own<Sprite> sprite = Recall(want.link);
  if (!sprite) sprite = Read(want.link, want.kind == Kind::Video);
  const auto backend = onBackend_.find(want.link);
  if (!sprite && want.kind != Kind::Video && backend != onBackend_.end())
    sprite = co_await Fetch(want.link, backend->second);
  if (!sprite) {
    CacheSystem* files = CacheSystem::Instance.Get();
    const std::string path = files ? files->isFileExists(want.link) : "";
    // Without a downloaded file there is nothing to photograph. That is not counted in tried_, so
    // the link can be asked for again once the file is here.
    if (path.empty()) co_return;
    sprite = co_await (want.kind == Kind::Video   ? Frame(want.link, path)
                       : want.kind == Kind::Audio ? Heard(want.link, path)
                                                  : Shot(want.link, path));
    if (!sprite) ++tried_[want.link];
  }
  Apply(want, sprite);
}

Task<Own<Sprite>> QueltThumbnails::Fetch(std::string link, std::string picture) {
  auto request = ::Make<WebRequest>("GET", picture);
  request->timeout = AnswerSeconds;
  co_await request->Send(Online::Way());
  Pixels pixels;
  const std::string& body = request->body;
  if (request->result != WebRequest::Result::Success ||
      !Pixels::Decode({reinterpret_cast<const uint8_t*>(body.data()), body.size()}, pixels).empty())
    co_return nullptr;
  // Stored only after decoding worked, so an answer that is no picture never reaches the disk.
  Store(link, body);
  co_return Remember(link, pixels);
}

// ---- photographs

Task<Own<Sprite>> QueltThumbnails::Shot(std::string link, std::string path) {
  auto stage = ::Make<QueltModelStage>();
  Own<Sprite> sprite;
  if (!co_await stage->Load(path, Size)) {
    Log::Warning("[QueltThumbnails] model would not open: " + path);
  } else {
    stage->Stand();
    stage->Draw(Yaw, Pitch, Zoom);
    sprite = Keep(link, stage->Taken(), false);
    const Vector3 size = stage->Box().size();
    // The picture was of one colour; the size helps to tell a model without extent from one that
    // was merely not seen.
    if (!sprite)
      Log::Warning("[QueltThumbnails] nothing rendered for " + path + " (size " +
                   Numbers::Fill("({0:0.00}, {1:0.00}, {2:0.00})", {size.x, size.y, size.z}) + ")");
  }
  stage->Dispose();
  co_return sprite;
}

// Uses neither queue nor cache: the caller gets the bytes, and an empty string if the model would
// not load or came out blank.
Task<std::string> QueltThumbnails::Photograph(std::string path) {
  auto stage = ::Make<QueltModelStage>();
  std::string png;
  if (co_await stage->Load(std::move(path), Size)) {
    stage->Stand();
    stage->Draw(Yaw, Pitch, Zoom);
    const Pixels picture = stage->Taken();
    if (!Blank(picture)) png = Png(picture);
  }
  stage->Dispose();
  co_return png;
}

Task<Own<Sprite>> QueltThumbnails::Heard(std::string link, std::string path) {
  // The work on another thread gets only a copy of the path; the maps are touched after the wait,
  // back in this coroutine.
  Pixels picture = co_await Workers::Run([path] {
    // 8 * 2^20 is 8,388,608 samples, or 32 MiB of floats; at 48,000 a second that is about 175
    // seconds.
    constexpr size_t Most = size_t{8} << 20;  // about 3 minutes: a whole lecture would fill the memory of a phone
    MediaFile file;
    if (!file.Open(path).empty() || !file.HasSound()) return Pixels();
    file.WantSound(file.SoundRate(), 1);
    std::vector<float> samples;
    while (samples.size() < Most && file.ReadPacket()) {
      while (file.NextSound()) {
        for (const float sample : file.SoundSamples()) samples.push_back(std::isfinite(sample) ? sample : 0);
      }
    }
    // The picture is 256 wide and 256 * 11 / 16 = 176 high. An empty one, of width 0, stands for
    // failure.
    return samples.empty() ? Pixels() : SoundPicture(samples, Size, Size * 11 / 16);
  });
  if (picture.width == 0) co_return nullptr;
  Store(link, Png(picture));
  co_return Remember(link, picture);
}

// The first pictures of many films are black.
Task<Own<Sprite>> QueltThumbnails::Frame(std::string link, std::string path) {
  FilmPlayer& made = QueltVideoPlayers::Make(Scenes::Kept().top(), "QueltVideoShot", false);
  // The player can vanish with its scene during a wait, so it is tested again after each one.
  const Ref<FilmPlayer> film(made);
  film->longest = Size;
  std::string problem;
  film->failed.Listen(this, [&problem](const std::string& why) { problem = why; });
  QueltVideoPlayers::Open(film.Get(), path);
  const auto waits = [&](double until) { return film && problem.empty() && Clock::RealTime() < until; };
  for (const double until = Clock::RealTime() + Patience; waits(until) && !film->IsPrepared();) co_await NextFrame();
  Own<Sprite> sprite;
  if (film && film->IsPrepared()) {
    // A film of 10 seconds is shown from second 1, one of 0.8 seconds from 0.2.
    film->SetTime(film->length() > VideoSeconds ? VideoSeconds : film->length() / 4);
    film->Play();
    int64_t seen = -1;
    for (const double until = Clock::RealTime() + Patience; !sprite && waits(until);) {
      co_await EndOfFrame();
      if (!film || !film->target || film->picture() == seen) continue;
      // Each picture is tried once. A blank one leaves sprite empty, and the loop waits for the
      // next until Patience runs out.
      seen = film->picture();
      const float scale = static_cast<float>(Size) / static_cast<float>(std::max(film->width(), film->height()));
      // 1920 by 1080 becomes 256 by 144. A strip of 1920 by 60 would be 8 high and is raised to
      // 16.
      auto side = [scale](int pixels) { return std::max(Numbers::RoundToInt(static_cast<float>(pixels) * scale), 16); };
      const Own<RenderTarget> still = TemporaryTarget(side(film->width()), side(film->height()));
      Blit(film->target.Get(), *still);
      sprite = Keep(link, Device::Read(*still), true);
    }
  }
  if (!sprite) Log::Warning("[QueltThumbnails] no frame for " + path + (problem.empty() ? "" : " (" + problem + ")"));
  QueltVideoPlayers::Discard(film.Get(), true);
  co_return sprite;
}
