#pragma once
#include <span>
#include <string>
#include <vector>

namespace Quelt::Creator {

// Recordings as sound files, and the samples of files that people bring.
class QueltWav {
 public:
  static std::string Write(std::span<const float> samples, int rate, int channels = 1);  // 16 bits a sample

  struct Sound {
    std::vector<float> samples;  // of one channel; empty where the file can't be read
    int rate = 0;
  };
  static Sound Read(std::string_view file);  // MP3 and Ogg Vorbis too; takes a while
};

}  // namespace Quelt::Creator
