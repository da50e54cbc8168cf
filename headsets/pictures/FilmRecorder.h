#pragma once
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "headsets/pictures/Mp4Writer.h"

namespace Quelt::HeadsetHub {

// Films an H.264 stream whose key frames bring their parameters along. Begins another file when these change, since a
// film has one size; the second of "class.mp4" is "class-2.mp4". Used by one thread.
class FilmRecorder {
 public:
  explicit FilmRecorder(std::string path) : path_(std::move(path)) {}
  ~FilmRecorder() { End(); }
  FilmRecorder(const FilmRecorder&) = delete;
  void Take(std::string_view accessUnit, int64_t time, bool keyFrame);
  void End();
  const std::vector<std::string>& files() const { return files_; }
  int64_t pictures() const { return pictures_; }
  const std::string& problem() const { return problem_; }  // nothing, or why it doesn't write

 private:
  void BeginFile(std::string_view accessUnit);
  const std::string path_;
  std::string sequenceSet_, pictureSet_, problem_;
  std::vector<std::string> files_;
  std::ofstream file_;
  std::optional<Mp4Writer> film_;
  int64_t pictures_ = 0, last_ = 0, shift_ = 0;  // microseconds
};

}  // namespace Quelt::HeadsetHub
