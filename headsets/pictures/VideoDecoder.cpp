/*
 * Decodes H.264 with FFmpeg, one access unit for each call, and gives out the newest picture as
 * RGBA. Coder holds what lasts between calls: the codec context with the pictures that later ones
 * build on, and a frame, a packet, a scaler and an input buffer that are used again. Decode sends
 * a padded copy of the data, and Convert turns what comes out into a VideoPicture. A decoder
 * therefore needs the units of one stream, in their order.
 */
#include "headsets/pictures/VideoDecoder.h"

#include "base/Log.h"
#include "headsets/pictures/Ffmpeg.h"

namespace Quelt::HeadsetHub {

namespace {
constexpr int64_t MostPixels = 8192 * 4096;  // no headset shows more; a damaged stream may ask for gigabytes
}

struct VideoDecoder::Coder {
  Ffmpeg::Context context;
  Ffmpeg::Frame frame{av_frame_alloc()};
  Ffmpeg::Packet packet{av_packet_alloc()};
  Ffmpeg::Scaler scaler;
  std::vector<uint8_t> padded;  // the decoder reads a little beyond the end

  bool Convert(VideoPicture& to) {
    const auto format = static_cast<AVPixelFormat>(frame->format);
    // The call gives the same scaler back or, if size or format has changed, frees it and makes
    // another. So it has to be released first, or it would be freed twice.
    scaler.reset(sws_getCachedContext(scaler.release(), frame->width, frame->height, format, frame->width,
                                      frame->height, AV_PIX_FMT_RGBA, SWS_FAST_BILINEAR, nullptr, nullptr, nullptr));
    if (!scaler) return false;
    // A stream that doesn't name its colours counts as BT.709. They are set again for each
    // picture, since they may change while the size stays.
    const bool standard = frame->colorspace == AVCOL_SPC_BT470BG || frame->colorspace == AVCOL_SPC_SMPTE170M;
    const int* colors = sws_getCoefficients(standard ? SWS_CS_ITU601 : SWS_CS_ITU709);
    sws_setColorspaceDetails(scaler.get(), colors, frame->color_range == AVCOL_RANGE_JPEG, colors, 1, 0, 1 << 16,
                             1 << 16);
    to.width = frame->width;
    to.height = frame->height;
    to.rgba.resize(size_t{4} * static_cast<size_t>(to.width) * static_cast<size_t>(to.height));
    uint8_t* rows[] = {to.rgba.data()};
    const int step[] = {to.width * 4};
    sws_scale(scaler.get(), frame->data, frame->linesize, 0, frame->height, rows, step);
    return true;
  }
};

VideoDecoder::VideoDecoder() : coder_(std::make_unique<Coder>()) {
  const AVCodec* codec = avcodec_find_decoder(AV_CODEC_ID_H264);
  Expect(codec, "FFmpeg comes without H.264");
  coder_->context.reset(avcodec_alloc_context3(codec));
  coder_->context->flags |= AV_CODEC_FLAG_LOW_DELAY;
  coder_->context->thread_count = 1;  // several would each hold a picture back
  coder_->context->max_pixels = MostPixels;
  coder_->context->log_level_offset = 24;  // a damaged picture is no news: the next one comes soon
  Expect(avcodec_open2(coder_->context.get(), codec, nullptr) == 0, "H.264 could not be decoded");
}

VideoDecoder::~VideoDecoder() = default;

bool VideoDecoder::Decode(std::string_view accessUnit, int64_t time, VideoPicture& picture) {
  std::vector<uint8_t>& bytes = coder_->padded;
  bytes.assign(accessUnit.begin(), accessUnit.end());
  // The added bytes are zeros, and packet.size leaves them out.
  bytes.resize(bytes.size() + AV_INPUT_BUFFER_PADDING_SIZE);
  AVPacket& packet = *coder_->packet;
  packet.data = bytes.data();
  packet.size = static_cast<int>(accessUnit.size());
  packet.pts = time;
  if (avcodec_send_packet(coder_->context.get(), &packet) != 0) return false;
  bool shown = false;
  // Empties the decoder. If several pictures come out, the last one stays in `picture`, with the
  // time that was sent along with it rather than that of this call.
  while (avcodec_receive_frame(coder_->context.get(), coder_->frame.get()) == 0) {
    if (!coder_->Convert(picture)) continue;
    picture.time = coder_->frame->pts;
    shown = true;
  }
  return shown;
}

}  // namespace Quelt::HeadsetHub
