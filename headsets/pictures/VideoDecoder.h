#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace Quelt::HeadsetHub {

struct VideoPicture {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;  // from the top left
  int64_t time = 0;           // microseconds
};

// Turns an H.264 stream back into pictures, each as soon as it has come.
class VideoDecoder {
 public:
  VideoDecoder();
  ~VideoDecoder();
  // False: nothing to show yet, as before the first key frame, or the data was damaged.
  bool Decode(std::string_view accessUnit, int64_t time, VideoPicture& picture);

 private:
  struct Coder;
  std::unique_ptr<Coder> coder_;
};

}  // namespace Quelt::HeadsetHub
