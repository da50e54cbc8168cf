#pragma once
#include "base/Math.h"
#include "base/Task.h"
#include "engine/sound/SoundClip.h"

namespace Quelt::Creator {

// Sounds behind links, for what features play in a room. Whoever asks for the same one shares it. What nobody uses any
// more stays at hand as long as there is room.
class CreatorSounds {
 public:
  static constexpr size_t MostUnused = 64 << 20;       // bytes
  static Task<Own<SoundClip>> Load(std::string link);  // none where it can't be had; the next call tries again
  static void Keep(const std::string& link, Own<SoundClip> clip);                // as if it had been loaded from there
  static void PlayAt(const std::string& link, Vector3 place, float volume = 1);  // once, for those who are near
};

}  // namespace Quelt::Creator
