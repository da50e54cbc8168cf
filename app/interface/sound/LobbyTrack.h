#pragma once
#include "engine/sound/SoundClip.h"

namespace Quelt::UI {

// The music of the lobby: slow chords of soft voices, a few bells above them, in a loop of 64 seconds without a
// seam. Written as notes and worked out when it is first needed, beside the frames.
class LobbyTrack {
 public:
  static Own<SoundClip> Find(std::string_view path);
  static SoundData Compose();
};

}  // namespace Quelt::UI
