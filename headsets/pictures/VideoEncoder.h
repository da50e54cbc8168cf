#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

namespace Quelt::HeadsetHub {

// Turns pictures into an H.264 stream without holding any back. They come as NV12: the rows of brightness from the top
// down, then those of colour, two bytes for each four pixels; BT.709, brightness from 16 to 235.
class VideoEncoder {
 public:
  VideoEncoder(int width, int height, int fps, int megabits = 4);
  ~VideoEncoder();
  int width() const;
  int height() const;
  size_t FrameSize() const { return static_cast<size_t>(width()) * static_cast<size_t>(height()) * 3 / 2; }

  using Taker = std::function<void(std::string_view accessUnit, int64_t time, bool keyFrame)>;
  // `keyFrame`: somebody new watches, who has seen none before.
  void Encode(std::string_view nv12, int64_t time, bool keyFrame, const Taker& take);
  void Encode(const struct VideoPicture& picture, bool keyFrame, const Taker& take);  // of the same size

 private:
  struct Coder;
  std::unique_ptr<Coder> coder_;
};

}  // namespace Quelt::HeadsetHub
