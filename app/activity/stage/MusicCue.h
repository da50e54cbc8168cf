#pragma once
#include <array>
#include <string_view>

#include "base/data/Record.h"

namespace Quelt::Creator {

// What happens to the music of a room.
struct MusicCue {
  static constexpr const char *Play = "play", *Stop = "stop", *Lower = "lower", *Restore = "restore";
  static constexpr std::array<std::string_view, 4> Actions{Play, Stop, Lower, Restore};
  std::string action = Play;
  std::string track;  // the id of a MusicTrack
  float fade = 2;     // seconds
  float volume = 0.8f;
  bool loop = true;
  float duck = 0.35f;  // how much of the music is left while somebody speaks
  FIELDS(action, track, fade, volume, loop, duck)
  bool operator==(const MusicCue&) const = default;
};

}  // namespace Quelt::Creator
