#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Quelt::HeadsetHub {

// Takes one encoded picture of an H.264 stream apart into its units, which begin with start codes there and with their
// length in files.
class H264Nal {
 public:
  static constexpr int TypeSlice = 1, TypeIdr = 5, TypeSei = 6, TypeSps = 7, TypePps = 8, TypeAud = 9;
  struct Unit {
    int Offset, Length, Type;  // of its bytes behind the start code
    bool operator==(const Unit&) const = default;
  };

  // Finds the next start code, or -1; `codeLength` is 3 or 4.
  static int FindStart(std::string_view bytes, int start, int& codeLength);
  static void Split(std::string_view bytes, std::vector<Unit>& units);
  // Leaves out parameter sets and delimiters. Answers how much was written, or -1 if a unit doesn't fit.
  static int ToAvcc(std::string_view bytes, std::span<const Unit> units, std::span<char> target);
  static bool TryGetParameterSets(std::string_view bytes, std::span<const Unit> units, std::string& sequenceSet,
                                  std::string& pictureSet);
};

}  // namespace Quelt::HeadsetHub
