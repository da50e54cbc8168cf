extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include "base/Math.h"
#include "base/Workers.h"
#include "samples/Samples.h"

namespace {

constexpr int Width = 640, Height = 360, Rate = 20, Frames = 24 * Rate;

// ---- what one sees

// Lays a colour over the pixels around a point, as far as `cover` says. Places are in heights of the picture.
template <class Cover>
void Paint(Pixels& pixels, Vector2 at, float reach, const Color& color, Cover cover) {
  const float unit = 1.0f / static_cast<float>(pixels.height);
  auto pixel = [unit](float place, int most) { return std::clamp(static_cast<int>(place / unit), 0, most); };
  for (int y = pixel(at.y - reach, pixels.height); y < pixel(at.y + reach, pixels.height); ++y) {
    for (int x = pixel(at.x - reach, pixels.width); x < pixel(at.x + reach, pixels.width); ++x) {
      Vector2 from = Vector2{(static_cast<float>(x) + 0.5f) * unit, (static_cast<float>(y) + 0.5f) * unit} - at;
      float share = SmoothStep(unit, -unit, cover(from));  // a distance, below 0 within
      uint8_t* old = pixels.At(x, y);
      for (float level : {color.r, color.g, color.b}) {
        *old = static_cast<uint8_t>(Lerp(static_cast<float>(*old), level * 255, share) + 0.5f);
        ++old;
      }
    }
  }
}

// Half as wide as it is at a height from -1.35 to 1: round above, and ever narrower down to where the ropes begin.
float Girth(float y) {
  return y > 0 ? std::sqrt(std::max(1 - y * y, 0.0f))
               : 0.5f + 0.5f * std::cos(std::max(y, -1.35f) / 1.35f * Pi * 0.78f);
}

void Balloon(Pixels& pixels, Vector2 at, float size) {
  const Color stripes[] = {Color::Hex(0xD9603B), Color::Hex(0xF6E7CF), Color::Hex(0xE9A23B)};
  for (int i = 0; i < 3; ++i) {
    Paint(pixels, at, size * 1.5f, stripes[i], [size, i](Vector2 from) {
      Vector2 place = from / size;
      float girth = Girth(place.y),
            around = std::asin(std::clamp(place.x / std::max(girth, 0.01f), -1.0f, 1.0f)) / Pi * 5;
      if (static_cast<int>(std::floor(around + 2.5f)) % 3 != i) return 1.0f;
      return size * std::max(std::abs(place.x) - girth, std::abs(place.y + 0.17f) - 1.18f);
    });
  }
  const Color rope = Color::Hex(0x5B4636), basket = Color::Hex(0x8A5A33);
  for (float side : {-1.0f, 1.0f}) {
    Paint(pixels, at - Vector2{0, size * 1.5f}, size * 0.3f, rope, [=](Vector2 from) {
      return std::max(std::abs(from.x - side * size * 0.13f) - size * 0.012f, std::abs(from.y) - size * 0.18f);
    });
  }
  Paint(pixels, at - Vector2{0, size * 1.75f}, size * 0.3f, basket,
        [=](Vector2 from) { return std::max(std::abs(from.x) - size * 0.17f, std::abs(from.y) - size * 0.12f); });
}

void Bird(Pixels& pixels, Vector2 at, float size, float beat) {
  Paint(pixels, at, size * 1.3f, Color::Hex(0x2C3B4E), [=](Vector2 from) {
    float out = std::abs(from.x) / size, wing = size * (0.55f * std::sin(beat) * out + 0.35f * out * (1 - out));
    return std::max(std::abs(from.y - wing) - size * 0.09f * (1.2f - out), std::abs(from.x) - size);
  });
}

Pixels Picture(int number) {
  float seconds = static_cast<float>(number) / Rate, time = static_cast<float>(number) / (Frames - 1);
  Pixels pixels = Samples::Sunrise(Width, Height, SmoothStep(0, 1, time));
  Balloon(pixels, {0.25f + 0.45f * time, 0.5f + 0.2f * SmoothStep(0, 1, time) + 0.006f * std::sin(seconds * 1.3f)},
          0.075f + 0.02f * time);
  for (int i = 0; i < 5; ++i) {
    float behind = static_cast<float>((i + 1) / 2), side = i % 2 ? 1.0f : -1.0f;
    Vector2 first{1.95f - 0.075f * seconds, 0.66f + 0.02f * std::sin(seconds * 0.5f)};
    Bird(pixels, first + Vector2{0.05f * behind, 0.028f * behind * side}, 0.017f,
         seconds * 7 + static_cast<float>(i) * 0.9f);
  }
  return pixels;
}

// ---- the file

struct Track {
  AVCodecContext* codec = nullptr;
  AVStream* stream = nullptr;
  AVFrame* frame = av_frame_alloc();

  ~Track() {
    av_frame_free(&frame);
    avcodec_free_context(&codec);
  }
};

struct Writer {
  AVFormatContext* file = nullptr;
  Track pictures, sound;
  AVPacket* packet = av_packet_alloc();
  SwsContext* scaler = nullptr;

  ~Writer() {
    sws_freeContext(scaler);
    av_packet_free(&packet);
    if (file && file->pb) avio_closep(&file->pb);
    avformat_free_context(file);
  }

  bool Add(Track& track, const AVCodec* encoder) {
    track.codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    track.stream = avformat_new_stream(file, nullptr);
    if (!track.stream || avcodec_open2(track.codec, encoder, nullptr) < 0) return false;
    track.stream->time_base = track.codec->time_base;
    return avcodec_parameters_from_context(track.stream->codecpar, track.codec) >= 0 &&
           av_frame_get_buffer(track.frame, 0) >= 0;
  }

  bool AddPictures() {
    const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_H264);
    if (!encoder) encoder = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
    if (!encoder) return false;
    AVCodecContext& codec = *(pictures.codec = avcodec_alloc_context3(encoder));
    codec.width = pictures.frame->width = Width;
    codec.height = pictures.frame->height = Height;
    codec.pix_fmt = AV_PIX_FMT_YUV420P;
    pictures.frame->format = codec.pix_fmt;
    codec.time_base = {1, Rate};
    codec.framerate = {Rate, 1};
    codec.gop_size = 2 * Rate;
    av_opt_set(codec.priv_data, "preset", "veryfast", 0);
    av_opt_set(codec.priv_data, "crf", "21", 0);
    scaler = sws_getContext(Width, Height, AV_PIX_FMT_RGBA, Width, Height, AV_PIX_FMT_YUV420P, SWS_BILINEAR, nullptr,
                            nullptr, nullptr);
    return scaler && Add(pictures, encoder);
  }

  bool AddSound() {
    const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_AAC);
    if (!encoder) return false;
    AVCodecContext& codec = *(sound.codec = avcodec_alloc_context3(encoder));
    codec.sample_rate = sound.frame->sample_rate = Samples::MelodyRate;
    codec.sample_fmt = AV_SAMPLE_FMT_FLTP;
    sound.frame->format = codec.sample_fmt;
    codec.time_base = {1, codec.sample_rate};
    codec.bit_rate = 64000;
    codec.ch_layout = sound.frame->ch_layout = AV_CHANNEL_LAYOUT_MONO;
    sound.frame->nb_samples = 1024;
    return Add(sound, encoder);
  }

  bool Open(const std::string& path) {
    if (avformat_alloc_output_context2(&file, nullptr, "mp4", path.c_str()) < 0 || !AddPictures() || !AddSound())
      return false;
    // Its index comes first, so that it plays while it is still on its way.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "movflags", "+faststart", 0);
    bool good = avio_open(&file->pb, path.c_str(), AVIO_FLAG_WRITE) >= 0 && avformat_write_header(file, &options) >= 0;
    av_dict_free(&options);
    return good;
  }

  // Without a frame it takes what is still on its way.
  bool Send(Track& track, AVFrame* frame) {
    if (avcodec_send_frame(track.codec, frame) < 0) return false;
    while (avcodec_receive_packet(track.codec, packet) >= 0) {
      av_packet_rescale_ts(packet, track.codec->time_base, track.stream->time_base);
      packet->stream_index = track.stream->index;
      if (av_interleaved_write_frame(file, packet) < 0) return false;
    }
    return true;
  }

  bool Send(const Pixels& pixels, int number) {
    const uint8_t* last = pixels.At(0, pixels.height - 1);  // the top row
    int stride = -pixels.width * 4;
    if (av_frame_make_writable(pictures.frame) < 0) return false;
    sws_scale(scaler, &last, &stride, 0, Height, pictures.frame->data, pictures.frame->linesize);
    pictures.frame->pts = number;
    return Send(pictures, pictures.frame);
  }

  // The melody, round and round, up to a time.
  bool SendSound(const std::vector<float>& melody, float seconds) {
    AVFrame& frame = *sound.frame;
    for (int64_t& at = sung; static_cast<float>(at) < seconds * Samples::MelodyRate; at += frame.nb_samples) {
      if (av_frame_make_writable(&frame) < 0) return false;
      auto* samples = reinterpret_cast<float*>(frame.data[0]);
      for (int i = 0; i < frame.nb_samples; ++i) {
        float time = static_cast<float>(at + i) / Samples::MelodyRate, left = Frames / static_cast<float>(Rate) - time;
        samples[i] =
            melody[static_cast<size_t>(at + i) % melody.size()] * SmoothStep(0, 2, time) * SmoothStep(0, 3, left);
      }
      frame.pts = at;
      if (!Send(sound, &frame)) return false;
    }
    return true;
  }
  int64_t sung = 0;
};

}  // namespace

bool Samples::SaveFilm(const std::string& path) {
  av_log_set_level(AV_LOG_ERROR);
  Writer writer;
  if (!writer.Open(path)) return false;
  const std::vector<float> melody = Melody();
  std::vector<Pixels> second(Rate);
  for (int number = 0; number < Frames; number += Rate) {
    Workers::Each(second.size(), [&](size_t i) { second[i] = Picture(number + static_cast<int>(i)); });
    for (int i = 0; i < Rate; ++i) {
      if (!writer.Send(second[static_cast<size_t>(i)], number + i)) return false;
    }
    if (!writer.SendSound(melody, static_cast<float>(number + Rate) / Rate)) return false;
  }
  return writer.Send(writer.pictures, nullptr) && writer.Send(writer.sound, nullptr) &&
         av_write_trailer(writer.file) == 0;
}
