#pragma once
#include "base/Task.h"
#include "engine/sound/SoundClip.h"

namespace Quelt::Creator {

// Sounds behind links, for what features play in a room. Whoever asks for the same one shares it.
class CreatorSounds {
 public:
  static Task<Own<SoundClip>> Load(std::string link);  // none where it can't be had; the next call tries again
};

}  // namespace Quelt::Creator
