#pragma once

namespace Quelt::Creator {

// Fetches what the films of a space say and play, once people see the room. So the first words come in time.
class FilmSounds {
 public:
  static void Boot();
  static void Fetch();  // in each frame; does nothing until something is new
};

}  // namespace Quelt::Creator
