/*
 * Writes a stream into MP4 files. Take compares the parameter sets of each key frame with the last
 * ones and lets BeginFile start a film when they differ; pictures before the first film are
 * dropped. Once problem_ is set, Take does nothing more, so the first failure stays readable.
 */
#include "headsets/pictures/FilmRecorder.h"

#include <filesystem>

#include "headsets/pictures/VideoDecoder.h"

namespace Quelt::HeadsetHub {

void FilmRecorder::Take(std::string_view accessUnit, int64_t time, bool keyFrame) {
  if (!problem_.empty()) return;
  if (keyFrame) {
    std::vector<H264Nal::Unit> units;
    H264Nal::Split(accessUnit, units);
    std::string sequenceSet, pictureSet;
    const bool told = H264Nal::TryGetParameterSets(accessUnit, units, sequenceSet, pictureSet);
    if (told && (sequenceSet != sequenceSet_ || pictureSet != pictureSet_)) {
      sequenceSet_ = sequenceSet;
      pictureSet_ = pictureSet;
      BeginFile(accessUnit);
    }
  }
  if (!film_) return;
  // The clock of a cast begins anew with each scene, that of a film doesn't.
  constexpr int64_t Moment = 33'333;
  // If the last picture was at 1,000,000 and a new scene begins at 0, the shift becomes 1,033,333,
  // and a picture at 40,000 lands at 1,073,333.
  if (time + shift_ <= last_) shift_ = last_ + Moment - time;
  last_ = time + shift_;
  film_->WriteFrame(accessUnit, last_, keyFrame);
  ++pictures_;
  if (!file_) problem_ = "The film could not be written: " + files_.back();
}

void FilmRecorder::BeginFile(std::string_view accessUnit) {
  End();
  VideoPicture picture;
  // With the set forgotten, the next key frame counts as changed and tries again.
  if (!VideoDecoder().Decode(accessUnit, 0, picture)) return sequenceSet_.clear();
  std::filesystem::path path(path_);
  if (!files_.empty()) {
    path.replace_filename(path.stem().string() + "-" + std::to_string(files_.size() + 1) + path.extension().string());
  }
  files_.push_back(path.string());
  file_.open(path, std::ios::binary | std::ios::trunc);
  if (!file_) {
    problem_ = "The film could not be begun: " + path.string();
    return;
  }
  film_.emplace(file_, picture.width, picture.height, sequenceSet_, pictureSet_);
}

void FilmRecorder::End() {
  // The film was given file_ to write to, so it ends before the file closes.
  if (film_) film_->Dispose();
  film_.reset();
  file_.close();
}

}  // namespace Quelt::HeadsetHub
