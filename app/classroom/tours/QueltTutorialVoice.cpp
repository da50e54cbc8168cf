/*
 * Plays one spoken line at a time and keeps the clock by which tours pace themselves. Say() ends
 * the last line and plays the recording if it is loaded; otherwise it sets until_ by an estimate,
 * while Await() brings the recording and starts it late. loaded_ holds the recordings and recent_
 * their order of use, and both are shrunk together.
 */
#include "app/classroom/tours/QueltTutorialVoice.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/sound/QueltAudio.h"
#include "app/interface/sound/QueltMusic.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Tutorial {

using UI::QueltLoc;

QueltTutorialVoice& QueltTutorialVoice::Instance() {
  if (!instance) {
    Node& node = Scenes::Kept().Add("QueltTutorialVoice");
    SoundSource& source = node.Add<SoundSource>();
    node.Add<UI::QueltAudioSourceBus>([&](UI::QueltAudioSourceBus& bus) {
      bus.takeAuthoredVolumeFromSource = false;
      bus.source = source;
    });
    instance = node.Add<QueltTutorialVoice>([&](QueltTutorialVoice& made) { made.source_ = source; });
  }
  return *instance;
}

float QueltTutorialVoice::Remaining() {
  return instance ? static_cast<float>(std::max(instance->until_ - Clock::RealTime(), 0.0)) : 0;
}

std::string QueltTutorialVoice::Address(const std::string& id) {
  const std::string language = QueltLoc::Language();
  return id.empty() ? "" : std::string(Folder) + (language.empty() ? "en" : language) + "/" + id;
}

float QueltTutorialVoice::Estimate(std::string_view words) {
  // Ten words take 10 * 0.34 + 0.6 = 4 s. Two would take 1.28 s and are raised to 1.6, thirty 10.8
  // s and are cut to 7.
  constexpr float Word = 0.34f, Begin = 0.6f, Shortest = 1.6f, Longest = 7, Nothing = 1.5f;  // seconds
  if (words.empty()) return Nothing;
  float count = 0;
  for (const auto& word : Text::Split(words, " ")) count += word.empty() ? 0 : 1;
  return std::clamp(count * Word + Begin, Shortest, Longest);
}

// ---- lines

float QueltTutorialVoice::Say(const std::string& id) {
  QueltTutorialVoice& voice = Instance();
  voice.Stop();
  voice.lastSaid_ = Clock::RealTime();
  const std::string key = Address(id);
  // Stop() has cleared waitingFor_, so an older line that arrives from now on stays silent. Load()
  // may answer true before the sound can be played; the key is then remembered for Await().
  if (!voice.Ready(key)) voice.waitingFor_ = voice.Load(key) ? key : "";
  float seconds = 0;
  if (SoundClip* clip = voice.Ready(key)) {
    voice.waitingFor_.clear();
    seconds = voice.Play(key, *clip);
  } else {
    seconds = Estimate(QueltLoc::Get("tutorial." + id));
  }
  voice.until_ = Clock::RealTime() + seconds;
  voice.Duck(true);
  return seconds;
}

void QueltTutorialVoice::Prefetch(const std::string& id) { Instance().Load(Address(id)); }

void QueltTutorialVoice::Hush() {
  if (!instance) return;
  instance->Stop();
  instance->until_ = 0;
  instance->Duck(false);
}

void QueltTutorialVoice::Stop() {
  if (source_) source_->Stop();
  playing_.clear();
  waitingFor_.clear();
}

float QueltTutorialVoice::Play(const std::string& key, SoundClip& clip) {
  source_->clip = Own<SoundClip>(clip);
  source_->Play();
  playing_ = key;
  return static_cast<float>(clip.Seconds());
}

void QueltTutorialVoice::Duck(bool down) {
  if (std::exchange(ducked_, down) != down) UI::QueltMusic::Duck(down);
}

// ---- recordings

SoundClip* QueltTutorialVoice::Ready(const std::string& key) const {
  const auto found = loaded_.find(key);
  SoundClip* clip = found != loaded_.end() && found->second->Done() ? found->second->Get<SoundClip>() : nullptr;
  return clip && clip->state() == SoundClip::State::Loaded ? clip : nullptr;
}

bool QueltTutorialVoice::Load(const std::string& key) {
  if (key.empty()) return false;
  if (!loaded_.contains(key)) {
    if (!Contents::Has(key)) return false;
    const Own<Content> content = Contents::Load<SoundClip>(key);
    loaded_.emplace(key, content);
    Await(key, content).Forget();
  }
  Touch(key);
  LetGo();
  return true;
}

// It may have been wanted meanwhile: then it starts late, and is heard to its end.
Task<> QueltTutorialVoice::Await(std::string key, Own<Content> content) {
  co_await content->task();
  SoundClip* clip = content->Get<SoundClip>();
  while (!Ended() && clip && clip->state() == SoundClip::State::Loading) co_await NextFrame();
  const auto known = loaded_.find(key);
  // The recording may have been let go during the wait, and even loaded anew under the same key.
  // Comparing the content keeps this older wait from touching the newer one.
  if (Ended() || known == loaded_.end() || known->second != content) co_return;
  const bool wanted = waitingFor_ == key;
  if (wanted) waitingFor_.clear();
  // A failed recording is forgotten so that the next Load() tries again. The line stays silent,
  // and until_ keeps the estimate from Say().
  if (!clip || clip->state() == SoundClip::State::Failed)
    Forget(key);
  else if (wanted)
    until_ = Clock::RealTime() + Play(key, *clip);
}

void QueltTutorialVoice::Touch(const std::string& key) {
  std::erase(recent_, key);
  recent_.push_back(key);
}

void QueltTutorialVoice::LetGo() {
  for (size_t i = 0; recent_.size() > std::max(Keep, i);) {
    // A copy, since Forget() erases the element from recent_, after which i already points at the
    // next one. With five recordings of which the oldest is playing, i goes to 1 and the second
    // oldest is dropped.
    const std::string key = recent_[i];
    if (key == playing_ || key == waitingFor_)
      ++i;
    else
      Forget(key);
  }
}

void QueltTutorialVoice::Forget(const std::string& key) {
  // The source must let go of the clip before its content is erased.
  if (key == playing_) {
    Stop();
    source_->clip = nullptr;
  }
  loaded_.erase(key);
  std::erase(recent_, key);
}

void QueltTutorialVoice::OnFrame() {
  const double now = Clock::RealTime();
  if (now >= until_) Duck(false);
  // Idle counts from the start of the last line, so a recording that still plays or is awaited has
  // to be ruled out separately.
  if (loaded_.empty() || !waitingFor_.empty() || source_->playing() || now - lastSaid_ <= Idle) return;
  loaded_.clear();
  recent_.clear();
  source_->clip = nullptr;
}

}  // namespace Quelt::Tutorial
