/*
 * Decodes a picture and, if it is a JPEG, turns it the way its Exif notes ask. Pixels::Decode does
 * the reading, then Orientation walks the parts of the same file for one number, and Upright
 * copies the pixels to their new places. Missing or unreadable notes count as 1, which leaves the
 * picture as decoded.
 */
#include "engine/files/Photo.h"

#include <cstring>

#include "engine/files/Pixels.h"

namespace {

// Numbers of the camera's notes, in the order of bytes that these declare. Past their end everything is 0.
struct Notes {
  std::span<const uint8_t> bytes;
  bool bigFirst;

  uint32_t Number(size_t at, size_t size) const {
    uint32_t number = 0;
    // Subtracting keeps the test right for huge offsets, where at + size could wrap.
    if (at > bytes.size() || size > bytes.size() - at) return 0;
    for (size_t i = 0; i < size; ++i) number = number << 8 | bytes[at + (bigFirst ? i : size - 1 - i)];
    return number;
  }
};

Pixels Upright(const Pixels& from, int orientation) {
  const bool aside = orientation >= 5;  // rows are columns
  const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8,
             fromBelow = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  Pixels to(aside ? from.height : from.width, aside ? from.width : from.height);
  for (int y = 0; y < to.height; ++y) {
    uint8_t* pixel = to.At(0, to.height - 1 - y);
    for (int x = 0; x < to.width; ++x, pixel += 4) {
      // Both count from the top left. For 6, the first pixel comes from the bottom left of the
      // source, and 4000 x 3000 becomes 3000 x 4000.
      const int across = aside ? y : x, down = aside ? x : y;
      std::memcpy(pixel,
                  from.At(fromRight ? from.width - 1 - across : across, fromBelow ? down : from.height - 1 - down), 4);
    }
  }
  return to;
}

}  // namespace

int Photo::Orientation(std::span<const uint8_t> file) {
  constexpr uint8_t Camera = 0xe1, Picture = 0xda;
  constexpr uint32_t OrientationTag = 0x0112;
  for (size_t at = 2; at + 4 <= file.size() && file[at] == 0xff && file[at + 1] != Picture;) {
    // The length counts its own two bytes but not the marker: 16 means 14 bytes of content, and
    // the next part begins 18 further on.
    const size_t length = static_cast<size_t>(file[at + 2] << 8 | file[at + 3]);
    std::span<const uint8_t> part =
        file.subspan(at + 4, std::min(std::max<size_t>(length, 2) - 2, file.size() - at - 4));
    if (file[at + 1] == Camera && part.size() > 14 && std::memcmp(part.data(), "Exif\0", 6) == 0) {
      const Notes notes{part.subspan(6), part[6] == 'M'};
      const size_t list = notes.Number(4, 4);
      for (size_t i = 0, count = notes.Number(list, 2); i < count; ++i) {
        const size_t entry = list + 2 + i * 12;
        if (notes.Number(entry, 2) != OrientationTag) continue;
        const uint32_t orientation = notes.Number(entry + 8, 2);
        return orientation >= 1 && orientation <= 8 ? static_cast<int>(orientation) : 1;
      }
      return 1;
    }
    at += 2 + length;
  }
  return 1;
}

std::string Photo::Decode(std::span<const uint8_t> file, Pixels& into) {
  std::string wrong = Pixels::Decode(file, into);
  // Of the accepted forms only JPEG begins with 0xff, and success means that there is a first
  // byte.
  const int orientation = wrong.empty() && file[0] == 0xff ? Orientation(file) : 1;
  if (orientation != 1) into = Upright(into, orientation);
  return wrong;
}
