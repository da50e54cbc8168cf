/*
 * Encodes pictures as H.264 with libx264 and hands the finished access units to a callback before
 * the call returns. Size, rate and colours are fixed in the constructor. Both Encode methods end
 * in the one for NV12: an RGBA picture is first converted into a buffer in Coder, which also keeps
 * the scaler for it. Pictures of another size are dropped without a word to the callback, so a new
 * size needs a new encoder.
 */
#include "headsets/pictures/VideoEncoder.h"

#include <algorithm>

#include "base/Log.h"
#include "headsets/pictures/Ffmpeg.h"
#include "headsets/pictures/VideoDecoder.h"

namespace Quelt::HeadsetHub {

struct VideoEncoder::Coder {
  Ffmpeg::Context context;
  Ffmpeg::Frame frame{av_frame_alloc()};
  Ffmpeg::Packet packet{av_packet_alloc()};
  Ffmpeg::Scaler scaler;
  std::string converted;
};

VideoEncoder::VideoEncoder(int width, int height, int fps, int megabits) : coder_(std::make_unique<Coder>()) {
  const AVCodec* codec = avcodec_find_encoder_by_name("libx264");
  Expect(codec, "FFmpeg comes without libx264");
  AVCodecContext* context = avcodec_alloc_context3(codec);
  coder_->context.reset(context);
  context->log_level_offset = 16;  // only what failed
  context->width = width;
  context->height = height;
  // Times are in microseconds and pass through to the callback unchanged.
  context->time_base = {1, 1'000'000};
  context->framerate = {fps, 1};
  // A key frame comes at least every two seconds: at 24 pictures a second, after 48.
  context->gop_size = fps * 2;
  // Such pictures refer to later ones and would have to wait for them.
  context->max_b_frames = 0;
  context->bit_rate = int64_t{megabits} * 1'000'000;
  context->rc_max_rate = context->bit_rate;
  // The buffer holds half a second of the stream, which limits how far a single picture can exceed
  // the rate: with 4 megabits it is 2,000,000 bits.
  context->rc_buffer_size = static_cast<int>(context->bit_rate / 2);
  context->pix_fmt = AV_PIX_FMT_NV12;
  context->color_range = AVCOL_RANGE_MPEG;
  context->colorspace = AVCOL_SPC_BT709;
  context->color_primaries = AVCOL_PRI_BT709;
  context->color_trc = AVCOL_TRC_BT709;
  context->thread_count = 2;
  AVDictionary* options = nullptr;
  av_dict_set(&options, "preset", "ultrafast", 0);
  av_dict_set(&options, "tune", "zerolatency", 0);
  av_dict_set(&options, "forced-idr", "1", 0);
  const int failed = avcodec_open2(context, codec, &options);
  // Freed before the check, so that it is gone on failure too.
  av_dict_free(&options);
  Expect(failed == 0, "The pictures of a headset could not be encoded: " + Ffmpeg::Reason(failed));
  AVFrame& frame = *coder_->frame;
  frame.format = context->pix_fmt;
  frame.width = width;
  frame.height = height;
}

VideoEncoder::~VideoEncoder() = default;
int VideoEncoder::width() const { return coder_->context->width; }
int VideoEncoder::height() const { return coder_->context->height; }

void VideoEncoder::Encode(std::string_view nv12, int64_t time, bool keyFrame, const Taker& take) {
  if (nv12.size() != FrameSize()) return;
  AVFrame& frame = *coder_->frame;
  // The encoder copies what it needs before the call returns.
  auto* pixels = reinterpret_cast<uint8_t*>(const_cast<char*>(nv12.data()));
  frame.data[0] = pixels;
  // The colours begin after one byte of brightness for each pixel: at 960 by 592, after 568320
  // bytes. Their rows are as long as those of brightness, since two bytes serve two columns.
  frame.data[1] = pixels + static_cast<ptrdiff_t>(width()) * height();
  frame.linesize[0] = frame.linesize[1] = width();
  frame.pts = time;
  frame.pict_type = keyFrame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
  if (avcodec_send_frame(coder_->context.get(), &frame) != 0) return;
  AVPacket& packet = *coder_->packet;
  while (avcodec_receive_packet(coder_->context.get(), &packet) == 0) {
    // The bytes belong to the packet, which is emptied right after this. A taker that needs them
    // longer has to copy them.
    take({reinterpret_cast<const char*>(packet.data), static_cast<size_t>(packet.size)}, packet.pts,
         packet.flags & AV_PKT_FLAG_KEY);
    av_packet_unref(&packet);
  }
}

void VideoEncoder::Encode(const VideoPicture& picture, bool keyFrame, const Taker& take) {
  if (picture.width != width() || picture.height != height()) return;
  Ffmpeg::Scaler& scaler = coder_->scaler;
  // Made once, as the size can't change. It turns full-range RGB into brightness from 16 to 235,
  // which has to agree with the range and colours that the constructor declares in the stream.
  if (!scaler) {
    scaler.reset(sws_getContext(width(), height(), AV_PIX_FMT_RGBA, width(), height(), AV_PIX_FMT_NV12,
                                SWS_FAST_BILINEAR, nullptr, nullptr, nullptr));
    const int* colors = sws_getCoefficients(SWS_CS_ITU709);
    sws_setColorspaceDetails(scaler.get(), colors, 1, colors, 0, 0, 1 << 16, 1 << 16);
  }
  coder_->converted.resize(FrameSize());
  auto* to = reinterpret_cast<uint8_t*>(coder_->converted.data());
  const uint8_t* from[] = {picture.rgba.data()};
  uint8_t* planes[] = {to, to + static_cast<ptrdiff_t>(width()) * height()};
  const int fromStep[] = {width() * 4}, toStep[] = {width(), width()};
  sws_scale(scaler.get(), from, fromStep, 0, height(), planes, toStep);
  Encode(coder_->converted, picture.time, keyFrame, take);
}

}  // namespace Quelt::HeadsetHub
