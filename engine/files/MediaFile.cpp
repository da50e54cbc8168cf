/*
 * Opens a sound or film through FFmpeg, from memory or from an address, and decodes its best sound
 * and picture streams. OpenBytes or Open comes first and fills the `State` that the other methods
 * share. From then on the caller repeats one round: ReadPacket hands a packet to the decoder it
 * belongs to, then NextSound and NextPicture are asked until they answer false. What they decode
 * stays in `State`, where SoundSamples, the times and CopyPicture find it. Seek empties the
 * decoders, so that the round can begin anew elsewhere.
 */
#include "engine/files/MediaFile.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libavutil/imgutils.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <array>
#include <atomic>
#include <cstring>
#include <map>

namespace {

// Given to the decoders as their limit, so a file that claims larger pictures fails to decode
// instead of taking the memory for them.
constexpr int64_t MostPixels = 8192 * 4320;

// A stream without a working decoder keeps index -1, which no packet carries. `unit` is the
// seconds in one tick of the stream's clock: at 1/90000 a timestamp of 180000 is 2 seconds.
struct Track {
  int index = -1;
  AVCodecContext* decoder = nullptr;
  double unit = 0;
};

std::string Reason(int error) {
  char text[AV_ERROR_MAX_STRING_SIZE] = {};
  av_strerror(error, text, sizeof text);
  return text;
}

}  // namespace

struct MediaFile::State {
  std::span<const uint8_t> bytes;
  size_t position = 0;
  AVFormatContext* format = nullptr;
  AVIOContext* reader = nullptr;
  Track sound, pictures;
  AVPacket* packet = av_packet_alloc();
  AVFrame* frame = av_frame_alloc();
  AVFrame* picture = av_frame_alloc();
  SwrContext* resampler = nullptr;
  // A caller that takes turns between two widths keeps both scalers; two heights at one width
  // share a place, and the scaler is made anew at each change.
  mutable std::map<int, SwsContext*> scalers;  // by the width that they stretch to
  std::vector<uint8_t> wide;                   // a picture with room at the ends of its lines
  int rate = 48000, channels = 2;
  std::array<int, 3> given{};  // format, rate and channels that the resampler was made for
  std::vector<float> samples;
  double soundTime = 0, pictureTime = 0;
  bool drained = false;
  std::atomic<bool> aborted = false;

  ~State() {
    Close();
    av_packet_free(&packet);
    av_frame_free(&frame);
    av_frame_free(&picture);
  }
  // The order matters: the format still points at the reader, so it is closed first. FFmpeg leaves
  // a reader that was handed to it to its owner, and may have replaced the buffer meanwhile, so
  // the buffer is freed through the reader and not by the pointer from OpenBytes.
  void Close() {
    swr_free(&resampler);
    for (auto& [width, scaler] : scalers) sws_freeContext(scaler);
    scalers.clear();
    avcodec_free_context(&sound.decoder);
    avcodec_free_context(&pictures.decoder);
    if (format) avformat_close_input(&format);
    if (reader) {
      av_freep(&reader->buffer);
      avio_context_free(&reader);
    }
  }

  static int Read(void* self, uint8_t* into, int size) {
    State& state = *static_cast<State*>(self);
    size_t count = std::min(static_cast<size_t>(size), state.bytes.size() - state.position);
    // FFmpeg wants the end told by this code, not by a count of 0. The subtraction above can't
    // wrap, as SeekBytes keeps the position within the size.
    if (count == 0) return AVERROR_EOF;
    std::memcpy(into, state.bytes.data() + state.position, count);
    state.position += count;
    return static_cast<int>(count);
  }
  static int64_t SeekBytes(void* self, int64_t offset, int whence) {
    State& state = *static_cast<State*>(self);
    auto size = static_cast<int64_t>(state.bytes.size());
    // Not a move but a question for the length; the position must stay.
    if (whence == AVSEEK_SIZE) return size;
    int64_t from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? static_cast<int64_t>(state.position) : size;
    int64_t target = from + offset;
    if (target < 0 || target > size) return -1;
    state.position = static_cast<size_t>(target);
    return target;
  }

  // Leaves the track untouched when there is no such stream or its decoder won't open, so a film
  // with unreadable pictures can still give its sound.
  void OpenTrack(AVMediaType kind, Track& track) {
    const AVCodec* codec = nullptr;
    int index = av_find_best_stream(format, kind, -1, -1, &codec, 0);
    if (index < 0 || !codec) return;
    AVStream* stream = format->streams[index];
    if (stream->disposition & AV_DISPOSITION_ATTACHED_PIC) return;  // a cover is no film
    AVCodecContext* decoder = avcodec_alloc_context3(codec);
    decoder->thread_count = kind == AVMEDIA_TYPE_VIDEO ? 2 : 1;
    decoder->max_pixels = MostPixels;
    if (avcodec_parameters_to_context(decoder, stream->codecpar) < 0 || avcodec_open2(decoder, codec, nullptr) < 0) {
      avcodec_free_context(&decoder);
      return;
    }
    track = {index, decoder, av_q2d(stream->time_base)};
  }

  // Takes the result of avformat_open_input, so that both ways of opening report failure alike. A
  // failed open has already freed the format and set it to null.
  std::string OpenTracks(int result) {
    if (result < 0) return Reason(result);
    result = avformat_find_stream_info(format, nullptr);
    if (result < 0) return Reason(result);
    OpenTrack(AVMEDIA_TYPE_AUDIO, sound);
    OpenTrack(AVMEDIA_TYPE_VIDEO, pictures);
    if (!sound.decoder && !pictures.decoder) return "it holds neither sound nor pictures that can be played";
    return "";
  }

  AVFormatContext* NewFormat() {
    format = avformat_alloc_context();
    // FFmpeg asks this while it waits, and gives up on anything but 0. It has to be set before the
    // opening, which may itself wait for the network.
    format->interrupt_callback = {[](void* self) { return static_cast<State*>(self)->aborted ? 1 : 0; }, this};
    return format;
  }
};

// The log level holds for the whole process, not just for this object.
MediaFile::MediaFile() : state_(std::make_unique<State>()) { av_log_set_level(AV_LOG_QUIET); }
// Stands here because the unique_ptr can only delete a `State` whose definition is known.
MediaFile::~MediaFile() = default;

std::string MediaFile::OpenBytes(std::span<const uint8_t> bytes) {
  State& state = *state_;
  if (bytes.empty()) return "it is empty";
  state.bytes = bytes;
  constexpr int Size = 32 << 10;
  state.reader = avio_alloc_context(static_cast<unsigned char*>(av_malloc(Size)), Size, 0, &state, &State::Read,
                                    nullptr, &State::SeekBytes);
  AVFormatContext* format = state.NewFormat();
  // With a reader in place, avformat_open_input reads from it and needs no name.
  format->pb = state.reader;
  int result = avformat_open_input(&state.format, nullptr, nullptr, nullptr);
  return state.OpenTracks(result);
}

std::string MediaFile::Open(const std::string& address, const std::string& certificate) {
  State& state = *state_;
  state.NewFormat();
  AVDictionary* options = nullptr;
  // A film that names other places may not make us read them: neither files of this machine nor other hosts.
  bool online = address.starts_with("http://") || address.starts_with("https://");
  // tcp and tls are listed because http and https open them underneath, and the list binds those
  // too.
  av_dict_set(&options, "protocol_whitelist", online ? "http,https,tcp,tls" : "file", 0);
  if (online) {
    av_dict_set(&options, "tls_verify", "1", 0);
    if (!certificate.empty()) av_dict_set(&options, "ca_file", certificate.c_str(), 0);
    // That makes 20 seconds.
    av_dict_set(&options, "rw_timeout", "20000000", 0);  // microseconds without a word
  }
  int result = avformat_open_input(&state.format, address.c_str(), nullptr, &options);
  // FFmpeg leaves the options it didn't use in here, so it is freed whether or not the opening
  // worked.
  av_dict_free(&options);
  return state.OpenTracks(result);
}

// Touches nothing but the atomic flag, which is why it may come from another thread. The flag is
// not taken back: ReadPacket answers false from then on.
void MediaFile::Abort() { state_->aborted = true; }

bool MediaFile::HasSound() const { return state_->sound.decoder; }
int MediaFile::SoundChannels() const {
  return HasSound() ? std::max(state_->sound.decoder->ch_layout.nb_channels, 1) : 0;
}
int MediaFile::SoundRate() const { return HasSound() ? std::max(state_->sound.decoder->sample_rate, 1) : 0; }
bool MediaFile::HasPictures() const { return state_->pictures.decoder; }
int MediaFile::Width() const { return HasPictures() ? state_->pictures.decoder->width : 0; }
int MediaFile::Height() const { return HasPictures() ? state_->pictures.decoder->height : 0; }

double MediaFile::Seconds() const {
  int64_t length = state_->format ? state_->format->duration : AV_NOPTS_VALUE;
  // The length is in millionths of a second: 2500000 gives 2.5.
  return length == AV_NOPTS_VALUE || length < 0 ? 0 : static_cast<double>(length) / AV_TIME_BASE;
}

double MediaFile::FrameSeconds() const {
  if (!HasPictures()) return 0;
  AVRational rate = state_->format->streams[state_->pictures.index]->avg_frame_rate;
  // The rate turned over: 30000/1001 pictures a second give about 0.0334 seconds. Without a usable
  // rate, 25 a second are assumed.
  return rate.num > 0 && rate.den > 0 ? av_q2d(av_inv_q(rate)) : 1.0 / 25;
}

// Belongs before the first NextSound, which makes the resampler from these values.
void MediaFile::WantSound(int rate, int channels) {
  state_->rate = rate;
  state_->channels = channels;
}

// Goes on until a decoder accepts a packet. The frames of the last packet must all be fetched
// before: a full decoder refuses the next packet, which is then lost.
bool MediaFile::ReadPacket() {
  State& state = *state_;
  if (state.drained || state.aborted) return false;
  while (true) {
    int result = av_read_frame(state.format, state.packet);
    // Any failure counts as the end. The null packets make the decoders give out what they still
    // hold, and the answer is true once more so that the caller fetches it; the next call stops at
    // `drained`.
    if (result < 0) {
      state.drained = true;
      for (Track* track : {&state.sound, &state.pictures}) {
        if (track->decoder) avcodec_send_packet(track->decoder, nullptr);
      }
      return true;
    }
    int index = state.packet->stream_index;
    Track* track = index == state.sound.index      ? &state.sound
                   : index == state.pictures.index ? &state.pictures
                                                   : nullptr;
    bool sent = track && avcodec_send_packet(track->decoder, state.packet) >= 0;  // broken packets are passed over
    av_packet_unref(state.packet);
    if (sent) return true;
  }
}

// False means that the decoder needs another packet. A frame without a timestamp leaves the
// earlier time standing.
bool MediaFile::NextSound() {
  State& state = *state_;
  if (!state.sound.decoder || avcodec_receive_frame(state.sound.decoder, state.frame) < 0) return false;
  AVFrame& frame = *state.frame;
  if (frame.pts != AV_NOPTS_VALUE) state.soundTime = static_cast<double>(frame.pts) * state.sound.unit;
  // A stream may change its mind in the middle.
  if (state.resampler && (frame.format != state.given[0] || frame.sample_rate != state.given[1] ||
                          frame.ch_layout.nb_channels != state.given[2])) {
    // This also sets the pointer to null, so the block below makes a new one.
    swr_free(&state.resampler);
  }
  state.given = {frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
  if (!state.resampler) {
    AVChannelLayout layout;
    av_channel_layout_default(&layout, state.channels);
    if (swr_alloc_set_opts2(&state.resampler, &layout, AV_SAMPLE_FMT_FLT, state.rate, &frame.ch_layout,
                            static_cast<AVSampleFormat>(frame.format), frame.sample_rate, 0, nullptr) < 0 ||
        swr_init(state.resampler) < 0) {
      // The frame counts as read but has no samples, so the caller's loop carries on.
      swr_free(&state.resampler);
      state.samples.clear();
      return true;
    }
  }
  // An upper bound, with what the resampler held back; the vector is cut to the true count
  // afterwards. From 44100 to 48000, 1024 samples become about 1115, in stereo 2230 floats.
  int most = swr_get_out_samples(state.resampler, frame.nb_samples);
  state.samples.resize(static_cast<size_t>(std::max(most, 0) * state.channels));
  auto* into = reinterpret_cast<uint8_t*>(state.samples.data());
  int count =
      swr_convert(state.resampler, &into, most, const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
  state.samples.resize(static_cast<size_t>(std::max(count, 0) * state.channels));
  return true;
}

// Good until the next NextSound, which writes into the same vector.
std::span<const float> MediaFile::SoundSamples() const { return state_->samples; }
double MediaFile::SoundTime() const { return state_->soundTime; }

// FFmpeg empties the frame before it looks for a new one, so CopyPicture must come before the next
// call, even one that answers false.
bool MediaFile::NextPicture() {
  State& state = *state_;
  if (!state.pictures.decoder || avcodec_receive_frame(state.pictures.decoder, state.picture) < 0) return false;
  int64_t time = state.picture->best_effort_timestamp;
  if (time != AV_NOPTS_VALUE) state.pictureTime = static_cast<double>(time) * state.pictures.unit;
  return true;
}

double MediaFile::PictureTime() const { return state_->pictureTime; }

void MediaFile::CopyPicture(int width, int height, std::vector<uint8_t>& rgba) const {
  constexpr int Group = 16;  // pixels that are written at once, whether or not the line is that long
  const AVFrame& from = *state_->picture;
  const size_t line = static_cast<size_t>(width) * 4, rows = static_cast<size_t>(height);
  const size_t stride = static_cast<size_t>((width + Group - 1) / Group * Group) * 4;
  rgba.resize(line * rows);
  SwsContext*& scaler = state_->scalers[width];
  scaler = sws_getCachedContext(scaler, from.width, from.height, static_cast<AVPixelFormat>(from.format), width, height,
                                AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
  if (!scaler || rgba.empty()) return;
  std::vector<uint8_t>& into = stride == line ? rgba : state_->wide;
  into.resize(stride * rows);
  // Starts at the last row and steps backwards, which turns the picture upside down. With 3 rows
  // of 448 bytes, they are written at 896, 448 and 0.
  uint8_t* lines[4] = {into.data() + stride * (rows - 1)};
  int strides[4] = {-static_cast<int>(stride)};
  sws_scale(scaler, from.data, from.linesize, 0, from.height, lines, strides);
  for (size_t row = 0; stride != line && row < rows; ++row) std::memcpy(&rgba[row * line], &into[row * stride], line);
}

bool MediaFile::Seek(double seconds) {
  State& state = *state_;
  auto time = static_cast<int64_t>(seconds * AV_TIME_BASE);
  // Goes to a key picture at or before the time, so the first frames may be earlier than asked
  // for.
  if (av_seek_frame(state.format, -1, time, AVSEEK_FLAG_BACKWARD) < 0) return false;
  for (Track* track : {&state.sound, &state.pictures}) {
    // Drops frames from the old place, and lets a decoder that was drained take packets again.
    if (track->decoder) avcodec_flush_buffers(track->decoder);
  }
  // Starting it again drops the samples it held back from the old place.
  if (state.resampler) swr_init(state.resampler);
  state.drained = false;
  return true;
}
