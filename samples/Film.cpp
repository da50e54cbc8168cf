extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include "base/Math.h"
#include "samples/Samples.h"

namespace {

constexpr int Width = 640, Height = 360, Rate = 20, Frames = 8 * Rate;

struct Writer {
  AVFormatContext* file = nullptr;
  AVCodecContext* codec = nullptr;
  AVFrame* frame = av_frame_alloc();
  AVPacket* packet = av_packet_alloc();
  SwsContext* scaler = nullptr;

  ~Writer() {
    sws_freeContext(scaler);
    av_packet_free(&packet);
    av_frame_free(&frame);
    avcodec_free_context(&codec);
    if (file && file->pb) avio_closep(&file->pb);
    avformat_free_context(file);
  }

  bool Open(const std::string& path) {
    const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_H264);
    if (!encoder) encoder = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
    if (!encoder || avformat_alloc_output_context2(&file, nullptr, "mp4", path.c_str()) < 0) return false;
    codec = avcodec_alloc_context3(encoder);
    codec->width = Width;
    codec->height = Height;
    codec->pix_fmt = AV_PIX_FMT_YUV420P;
    codec->time_base = {1, Rate};
    codec->framerate = {Rate, 1};
    codec->gop_size = Rate;
    codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    av_opt_set(codec->priv_data, "preset", "veryfast", 0);
    av_opt_set(codec->priv_data, "crf", "23", 0);
    AVStream* stream = avformat_new_stream(file, nullptr);
    if (!stream || avcodec_open2(codec, encoder, nullptr) < 0 ||
        avcodec_parameters_from_context(stream->codecpar, codec) < 0) {
      return false;
    }
    stream->time_base = codec->time_base;
    frame->format = codec->pix_fmt;
    frame->width = Width;
    frame->height = Height;
    scaler = sws_getContext(Width, Height, AV_PIX_FMT_RGBA, Width, Height, AV_PIX_FMT_YUV420P, SWS_BILINEAR, nullptr,
                            nullptr, nullptr);
    // Its index comes first, so that it plays while it is still on its way.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "movflags", "+faststart", 0);
    bool good = scaler && av_frame_get_buffer(frame, 0) >= 0 &&
                avio_open(&file->pb, path.c_str(), AVIO_FLAG_WRITE) >= 0 && avformat_write_header(file, &options) >= 0;
    av_dict_free(&options);
    return good;
  }

  // Without pixels it takes what is still on its way.
  bool Add(const Pixels* pixels, int number) {
    if (pixels) {
      const uint8_t* last = pixels->At(0, pixels->height - 1);  // the top row
      int stride = -pixels->width * 4;
      if (av_frame_make_writable(frame) < 0) return false;
      sws_scale(scaler, &last, &stride, 0, Height, frame->data, frame->linesize);
      frame->pts = number;
    }
    if (avcodec_send_frame(codec, pixels ? frame : nullptr) < 0) return false;
    while (avcodec_receive_packet(codec, packet) >= 0) {
      av_packet_rescale_ts(packet, codec->time_base, file->streams[0]->time_base);
      packet->stream_index = 0;
      if (av_interleaved_write_frame(file, packet) < 0) return false;
    }
    return true;
  }
};

}  // namespace

bool Samples::SaveFilm(const std::string& path) {
  av_log_set_level(AV_LOG_ERROR);
  Writer writer;
  if (!writer.Open(path)) return false;
  for (int number = 0; number < Frames; ++number) {
    Pixels pixels = Sunrise(Width, Height, SmoothStep(0, Frames - 1, static_cast<float>(number)));
    if (!writer.Add(&pixels, number)) return false;
  }
  return writer.Add(nullptr, 0) && av_write_trailer(writer.file) == 0;
}
