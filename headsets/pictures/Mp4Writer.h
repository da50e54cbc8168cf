#pragma once
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#include "headsets/BigEndian.h"
#include "headsets/pictures/H264Nal.h"

namespace Quelt::HeadsetHub {

// Writes an H.264 stream as an MP4 film while it arrives. Each picture is a fragment of its own, so that a film whose
// recording broke off can be played up to there. The last picture goes out with `Dispose`, since only the next one
// tells how long it is shown. A film has one size and one set of parameters: after a change, begin another file.
class Mp4Writer {
 public:
  static constexpr int Timescale = 1'000'000;  // all times are microseconds

  Mp4Writer(std::ostream& output, int width, int height, const std::string& sequenceSet, const std::string& pictureSet);
  Mp4Writer(const Mp4Writer&) = delete;
  void WriteFrame(std::string_view accessUnit, int64_t time, bool keyFrame);  // nothing before the first key frame
  void Dispose();
  int64_t FramesWritten() const { return framesWritten_; }

  // A part of the file, which says in front how long it is.
  class Box {
   public:
    void U8(int value) { bytes_ += static_cast<char>(value); }
    void U16(int value) { bytes_ += BigEndian::Write(static_cast<uint64_t>(value), 2); }
    void U32(uint32_t value) { bytes_ += BigEndian::Write(value, 4); }
    void U64(uint64_t value) { bytes_ += BigEndian::Write(value, 8); }
    void Zero(size_t count) { bytes_.append(count, '\0'); }
    void Bytes(std::string_view bytes) { bytes_ += bytes; }
    void PatchU32(size_t at, uint32_t value);
    size_t Begin(std::string_view type);
    size_t BeginFull(std::string_view type, int version, uint32_t flags);
    void End(size_t start);
    size_t Length() const { return bytes_.size(); }
    void CopyTo(std::ostream& output) const;

   private:
    std::string bytes_;
  };

 private:
  void WritePending(int64_t duration);
  std::ostream& output_;
  std::vector<H264Nal::Unit> units_;
  std::string pending_;
  int64_t pendingTime_ = 0, firstTime_ = 0, lastDuration_ = 33'333, framesWritten_ = 0;
  uint32_t sequence_ = 0;
  bool begun_ = false, pendingIsKey_ = false, disposed_ = false;
};

}  // namespace Quelt::HeadsetHub
