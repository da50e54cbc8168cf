/*
 * Gives FFmpeg's objects owners that free them with the matching call, and turns its error codes
 * into text.
 */
#pragma once
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include <memory>
#include <string>

// FFmpeg's objects, each with the call that ends it.
namespace Quelt::HeadsetHub::Ffmpeg {

// Three of these calls want the pointer's address to clear it. They clear the parameter here;
// unique_ptr looks after its own.
struct End {
  void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
using Context = std::unique_ptr<AVCodecContext, End>;
using Frame = std::unique_ptr<AVFrame, End>;
using Packet = std::unique_ptr<AVPacket, End>;
using Scaler = std::unique_ptr<SwsContext, End>;

inline std::string Reason(int error) {
  // For an unknown code av_strerror still writes a general text.
  char text[AV_ERROR_MAX_STRING_SIZE] = "";
  av_strerror(error, text, sizeof text);
  return text;
}

}  // namespace Quelt::HeadsetHub::Ffmpeg
