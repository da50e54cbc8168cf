#pragma once
#include "app/making/documents/LibraryHeader.h"

namespace Quelt::Creator {

// Where a motion of the library comes from: a file that somebody uploaded, or one that comes with the program.
struct MotionSource {
  static constexpr const char *Upload = "upload", *Platform = "platform";
  std::string kind;
  std::optional<std::string> anim;                                // the one that comes with the program
  std::optional<std::string> original, format, skeleton, motion;  // of an upload; `motion` is the link that plays
  std::optional<float> length;                                    // seconds
  std::optional<int> motionId, originalId, thumbId;
  FIELDS(kind, UnlessNull(anim), UnlessNull(original), UnlessNull(format), UnlessNull(skeleton), UnlessNull(motion),
         UnlessNull(length), UnlessNull(motionId), UnlessNull(originalId), UnlessNull(thumbId))
};

struct MotionSettings {
  std::vector<float> trim;  // from, to, in seconds; or nothing
  std::optional<float> speed;
  std::optional<bool> loop, mirror, inPlace;
  FIELDS(trim, UnlessNull(speed), UnlessNull(loop), UnlessNull(mirror), UnlessNull(inPlace))
};

// A motion of a person's library.
struct MotionDef final : ILibraryDoc {
  static constexpr const char* Kind = "animations";
  int v = 1;
  LocText name;
  std::string category;
  MotionSource source;
  std::string thumb;  // a link
  MotionSettings settings;
  std::string Name() const { return name.Get(); }
  FIELDS(v, name, category, source, thumb, settings)
};

}  // namespace Quelt::Creator
