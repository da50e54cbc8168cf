/*
 * Plays a film step by step in OnFrame, while a FilmReader decodes on a thread of its own. Prepare
 * makes the reader; OnFrame waits until it is ready, then finishes a pending seek or moves the
 * time on, and shows the picture that is due. Hear starts and halts the sound along with that
 * time. Stop drops the whole state but the picture's number, so the next Play begins anew.
 */
#include "engine/film/FilmPlayer.h"

#include <algorithm>
#include <cmath>

#include "base/Workers.h"
#include "engine/scene/Clock.h"

const FilmReader::About& FilmPlayer::about() const {
  static const FilmReader::About nothing;
  return now_->prepared ? now_->reader->about() : nothing;
}

void FilmPlayer::OnEnable() {
  if (playOnStart) Play();
}

void FilmPlayer::Prepare() {
  State& now = *now_;
  // The wish is fixed here: a changed address or longest counts only after a Stop.
  if (!now.reader && !address.empty())
    now.reader = std::make_unique<FilmReader>(FilmReader::Wish{address, certificate, longest, !HasTarget()});
}

void FilmPlayer::Play() {
  if (!ActiveAndEnabled()) return;
  Prepare();
  // At the end it starts over; elsewhere it goes on from where it paused.
  if (now_->prepared && !now_->playing && !now_->seeking && now_->reader->Over(now_->time)) SetTime(0);
  now_->playing = now_->reader != nullptr;
}

void FilmPlayer::Pause() {
  now_->playing = false;
  Hear(false);
}

void FilmPlayer::Stop() {
  State& now = *now_;
  if (now.voice) Sounds::mixer().Remove(now.voice);
  if (now.reader && sound == Sound::Source && source) source->SetFeed(nullptr);
  // Its thread may be in the middle of something, and no frame waits for it.
  if (now.reader) {
    now.reader->Leave();
    // Ending the reader joins its thread, so a worker does that. The shared pointer keeps the
    // lambda copyable, which a unique one would not.
    Workers::Do([reader = std::shared_ptr<FilmReader>(std::move(now.reader))]() mutable { reader.reset(); });
  }
  int64_t shown = now.picture.number;
  now = {};
  now.picture.number = shown;
}

void FilmPlayer::SetTime(double seconds) {
  State& now = *now_;
  if (!now.prepared) return;
  // The sound's time is counted from here, since Seek sets the feed's count back to 0.
  now.time = now.from = std::clamp(seconds, 0.0, std::max(length(), 0.0));
  now.seeking = true;
  Hear(false);
  now.reader->Seek(now.time);
}

// Its sound runs exactly while its pictures do.
void FilmPlayer::Hear(bool running) {
  State& now = *now_;
  if (!now.prepared || !about().sound || sound == Sound::None) return;
  now.reader->feed()->running = running;
  now.reader->feed()->speed = speed;
  float level = mute ? 0 : volume;
  if (sound == Sound::Source) {
    if (running && source && !source->playing()) {
      source->SetFeed(now.reader->feed());
      source->Play();
    }
    return;
  }
  auto set = [level](Mixer::Voice& voice) { voice.gain = {level, level}; };
  // Without a voice, or when Change answers false, a new one is added, but only for a running
  // film.
  if (now.voice && Sounds::mixer().Change(now.voice, set)) return;
  if (!running) return;
  Mixer::Voice voice;
  voice.feed = now.reader->feed();
  set(voice);
  now.voice = Sounds::mixer().Add(std::move(voice));
}

void FilmPlayer::Show() {
  FilmReader::Picture& picture = now_->picture;
  auto made = std::exchange(picture.texture, nullptr);
  bool there = HasTarget();
  // Only the reader's first picture can bring an upload. If that one was skipped, an empty texture
  // is made and written below.
  if (!there) target = made ? made->Finish() : Make<Texture>(width(), height(), FilmReader::Options);
  if ((there || !made) && target->width() == width() && target->height() == height()) {
    for (int copy = 0; copy < target->MipCount(); ++copy) {
      const Pixels& pixels = picture.copies[static_cast<size_t>(copy)];
      target->Write(0, 0, pixels.width, pixels.height, pixels.rgba.data(), copy);
    }
  }
  if (tellPictures) pictureReady(picture.number);
}

void FilmPlayer::OnFrame() {
  State& now = *now_;
  if (!now.reader) return;
  if (patient) now.reader->WaitFor(now.time);
  if (!now.prepared) {
    if (!now.reader->Ready()) return;
    if (std::string problem = now.reader->about().problem; !problem.empty()) {
      Log::Warning("[Film] " + address + " can't be shown: " + problem);
      Stop();
      return failed(problem);
    }
    now.prepared = true;
    prepared();
    // A handler may have called Stop, which drops the reader.
    if (!now.reader) return;
  }
  if (now.seeking) {
    // A picture at or past the time shows that the latest one before it is the right one to take.
    if (now.reader->Waits(now.time) && !now.reader->Over(now.time)) return;
    if (now.reader->Take(now.time, false, now.picture)) Show();
    now.seeking = false;
    seeked();
    return;
  }
  if (!now.playing) return;
  if (now.reader->Over(now.time)) {
    finished();
    if (!now.reader) return;
    if (loop) return SetTime(0);
    return Pause();
  }
  // While the reader is behind, time and sound both stand still.
  bool waits = now.reader->Waits(now.time);
  Hear(!waits);
  if (!waits) {
    now.time += Clock::RealDelta() * speed;
    // The sound leads: the eye forgives a picture that comes a little early or late.
    if (about().sound && sound != Sound::None && !now.reader->feed()->Empty()) {
      double heard = now.from + now.reader->feed()->Given(), apart = heard - now.time;
      // A tenth of the gap is closed in a frame: 10.2 heard against a time of 10.1 adds 0.01.
      // Smaller gaps than 0.03 are left alone.
      if (heard > now.from && std::abs(apart) > 0.03) now.time += apart * 0.1;
    }
    now.time = std::min(now.time, length() > 0 ? length() : now.time);
  }
  if (now.reader->Take(now.time, !skipLate, now.picture)) Show();
}
