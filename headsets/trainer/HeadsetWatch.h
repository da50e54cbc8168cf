#pragma once
#include <memory>

#include "headsets/pictures/VideoDecoder.h"
#include "headsets/trainer/HeadsetGroup.h"
#include "headsets/trainer/MirrorLine.h"

namespace Quelt::HeadsetHub {

// Watches what one headset sees, and films it: the program's own pictures, or all that its display shows, made flat. It
// ends with this object at the latest. Main thread.
class HeadsetWatch final : public Object {
 public:
  static constexpr int FlatWidth = 1280, FlatHeight = 800;  // of a display that was made flat
  enum class Of { Program, Display };
  HeadsetWatch(HeadsetGroup& group, Own<GroupHeadset> headset) : group_(group), headset_(std::move(headset)) {}
  ~HeadsetWatch() override;

  Task<std::string> Begin(Of what);  // what went wrong, or nothing: the first picture has come
  bool Begun() const { return begun_; }
  void Stop();                       // even while it still begins
  bool Take(VideoPicture& picture);  // the newest, if there is one since the last time

  bool Over() const;  // the display is no longer mirrored: the headset has left, for instance

  void Film(const std::string& path);
  bool Filming() const;
  struct Filmed {
    std::vector<std::string> files;
    int64_t pictures = 0;
    std::string problem;
  };
  Filmed EndFilm();

 private:
  struct Stream;
  Task<std::string> BeginMirror();
  Task<Reading<MirrorLine::Sockets>> Mirror(StreamSettings settings, CropRect crop);

  HeadsetGroup& group_;
  const Own<GroupHeadset> headset_;
  std::shared_ptr<Stream> stream_;
  std::shared_ptr<MirrorLine> mirror_;
  bool mirrors_ = false;  // the wearer was told so
  bool begun_ = false, stopped_ = false;
};

}  // namespace Quelt::HeadsetHub
