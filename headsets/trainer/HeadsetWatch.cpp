/*
 * Brings a headset's pictures from the network's thread to the main thread, and into a film if one
 * is wanted. Begin sets up a shared Stream and has it filled either by the headset's own program
 * or by mirroring its display. Stream decodes each unit as it comes; Take hands the newest picture
 * to the main thread, and Film and EndFilm put a recorder into the same Stream and take it out
 * again. The callbacks hold the Stream and not the watch, so a late unit finds it still alive.
 */
#include "headsets/trainer/HeadsetWatch.h"

#include "base/Workers.h"
#include "headsets/pictures/FilmRecorder.h"
#include "headsets/pictures/FlatPicture.h"
#include "headsets/pictures/VideoEncoder.h"

namespace Quelt::HeadsetHub {

// The pictures that arrive on the network's thread.
struct HeadsetWatch::Stream {
  // Held for the whole of Take, so the main thread can't change the film or copy a picture halfway
  // through one.
  std::mutex lock;
  VideoDecoder decoder;
  VideoPicture raw, newest;
  bool fresh = false, over = false;
  int64_t seen = 0;
  std::unique_ptr<FilmRecorder> film;
  std::optional<FlatPicture> flat;  // a display is bent
  std::unique_ptr<VideoEncoder> encoder;
  int width = 0, height = 0;  // as the mirroring server says

  void Take(std::string_view unit, int64_t time, bool keyFrame) {
    std::lock_guard hold(lock);
    const auto record = [this](std::string_view bytes, int64_t when, bool key) {
      if (film) film->Take(bytes, when, key);
    };
    // A picture that isn't bent goes into the film as it came, without being encoded again.
    if (!flat) record(unit, time, keyFrame);
    if (!decoder.Decode(unit, time, flat ? raw : newest)) return;
    if (flat) {
      newest = flat->Draw(raw);
      // The encoder waits for the first picture after Film, since the size is known only then.
      if (film && !encoder) encoder = std::make_unique<VideoEncoder>(newest.width, newest.height, 30, 6);
      if (film) encoder->Encode(newest, false, record);
    }
    fresh = true;
    ++seen;
  }
};

HeadsetWatch::~HeadsetWatch() {
  if (mirror_) mirror_->End();
  Stop();
}

// Whoever watches the same headset next has begun by the time this object goes.
void HeadsetWatch::Stop() {
  // The destructor calls this again. Without the flag it would then take the pictures away from
  // whoever watches the headset by now.
  if (std::exchange(stopped_, true)) return;
  if (mirrors_) {
    headset_->SetMirrored(false);
  } else if (stream_) {
    headset_->Watch(nullptr);
  }
}

Task<std::string> HeadsetWatch::Begin(Of what) {
  if (!headset_->open) co_return headset_->refused.empty() ? "There is no line to it" : headset_->refused;
  stream_ = std::make_shared<Stream>();
  if (what == Of::Display) {
    if (std::string why = co_await BeginMirror(); !why.empty()) co_return why;
  } else {
    headset_->Watch(
        [stream = stream_](std::string_view unit, int64_t time, bool keyFrame) { stream->Take(unit, time, keyFrame); });
  }
  // Counts pictures instead of looking at `fresh`, which Take clears: a picture that was already
  // fetched still proves that they come.
  const auto seen = [stream = stream_] {
    std::lock_guard hold(stream->lock);
    return stream->seen > 0;
  };
  begun_ = co_await group_.Until(seen, 10);
  co_return begun_ ? "" : "No picture comes";
}

Task<Reading<MirrorLine::Sockets>> HeadsetWatch::Mirror(StreamSettings settings, CropRect crop) {
  // The work gets copies of the bridge and the ways, so it doesn't depend on the headset's list
  // while that may change.
  return Workers::Run([bridge = group_.setup().bridge, ways = headset_->ways, settings, crop] {
    return ways.empty() ? Reading<MirrorLine::Sockets>::Failed("It is not connected")
                        : MirrorLine::Begin(bridge, ways[0], settings, crop);
  });
}

Task<std::string> HeadsetWatch::BeginMirror() {
  // The wearer has to know, and this goes past the hub service.
  mirrors_ = true;
  headset_->SetMirrored(true);
  const auto take = [this](const MirrorLine::Sockets& sockets) {
    MirrorLine::Taker taker;
    taker.size = [stream = stream_](int width, int height) {
      std::lock_guard hold(stream->lock);
      stream->width = width;
      stream->height = height;
    };
    taker.picture = [stream = stream_](std::string_view unit, int64_t time, bool keyFrame) {
      stream->Take(unit, time, keyFrame);
    };
    taker.end = [stream = stream_] {
      std::lock_guard hold(stream->lock);
      stream->over = true;
    };
    return MirrorLine::Take(sockets, group_.loop(), std::move(taker));
  };
  // Only the whole display tells which model it is, and so how its lenses bend.
  const auto whole = co_await Mirror(StreamSettings::Native, {});
  if (!whole) co_return whole.why;
  mirror_ = take(*whole);
  const auto sized = [stream = stream_] {
    std::lock_guard hold(stream->lock);
    return stream->width > 0 || stream->over;
  };
  // The answer isn't needed: after a timeout or an early end the width is still 0, and that is
  // dealt with below.
  co_await group_.Until(sized, 10);
  mirror_->End();
  if (stopped_) co_return "It was stopped";
  int width, height;
  {
    std::lock_guard hold(stream_->lock);
    width = stream_->width;
    height = stream_->height;
  }
  if (width == 0) co_return "The display can't be mirrored";
  // A new Stream, because the first mirroring still holds the old one: its late units and its end
  // must not reach the second.
  stream_ = std::make_shared<Stream>();
  const auto view = LensView::Build(HeadsetLens::For(width, height), FlatPicture::HFov, FlatPicture::VFov,
                                    FlatPicture::Yaw, FlatPicture::Pitch, false);
  // Needs no lock, as nobody else has this Stream yet. It must be set before the second mirroring
  // begins, since Take chooses by it how to decode and film. Without a view the centre of the left
  // eye is shown as it comes.
  if (view) stream_->flat.emplace(*view, FlatWidth, FlatHeight);
  const auto part =
      co_await Mirror(StreamSettings::WifiBig[0], view ? view->Crop : CropRect::LeftEyeCentre(width, height));
  if (!part) co_return part.why;
  mirror_ = take(*part);
  co_return "";
}

// Several pictures between two calls count as one: the older ones are skipped.
bool HeadsetWatch::Take(VideoPicture& picture) {
  if (!stream_) return false;
  std::lock_guard hold(stream_->lock);
  if (!std::exchange(stream_->fresh, false)) return false;
  picture = stream_->newest;
  return true;
}

bool HeadsetWatch::Over() const {
  if (!stream_) return false;
  std::lock_guard hold(stream_->lock);
  return stream_->over;
}

void HeadsetWatch::Film(const std::string& path) {
  std::lock_guard hold(stream_->lock);
  stream_->film = std::make_unique<FilmRecorder>(path);
  // Drops the encoder of an earlier film, so that a bent display gets a new one with the next
  // picture.
  stream_->encoder.reset();
}

bool HeadsetWatch::Filming() const {
  if (!stream_) return false;
  std::lock_guard hold(stream_->lock);
  return stream_->film != nullptr;
}

HeadsetWatch::Filmed HeadsetWatch::EndFilm() {
  if (!stream_) return {};
  std::lock_guard hold(stream_->lock);
  // Taking the recorder out under the lock ends filming at once: the next unit finds none, and a
  // second call returns an empty result.
  const std::unique_ptr<FilmRecorder> film = std::move(stream_->film);
  if (!film) return {};
  film->End();
  return {film->files(), film->pictures(), film->problem()};
}

}  // namespace Quelt::HeadsetHub
