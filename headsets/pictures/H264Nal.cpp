/*
 * Splits start-coded H.264 into units and picks from them. Split notes only places in the bytes,
 * so ToAvcc and TryGetParameterSets must get the same bytes that the units came from.
 */
#include "headsets/pictures/H264Nal.h"

#include <algorithm>

#include "headsets/BigEndian.h"

namespace Quelt::HeadsetHub {

namespace {
std::string_view BytesOf(std::string_view bytes, const H264Nal::Unit& unit) {
  return bytes.substr(static_cast<size_t>(unit.Offset), static_cast<size_t>(unit.Length));
}
}  // namespace

int H264Nal::FindStart(std::string_view bytes, int start, int& codeLength) {
  using namespace std::string_view_literals;
  codeLength = 0;
  const size_t at = bytes.find("\0\0\1"sv, static_cast<size_t>(std::max(start, 0)));
  if (at == std::string_view::npos) return -1;
  // A zero before the three bytes belongs to the code, unless it lies before `start`. For 00 00 00
  // 01 the search hits at 1, and the answer is 0 with a length of 4.
  const bool longCode = static_cast<int>(at) > start && bytes[at - 1] == 0;
  codeLength = longCode ? 4 : 3;
  return static_cast<int>(at) - longCode;
}

void H264Nal::Split(std::string_view bytes, std::vector<Unit>& units) {
  units.clear();
  int codeLength = 0, at = FindStart(bytes, 0, codeLength);
  while (at >= 0) {
    const int from = at + codeLength;
    at = FindStart(bytes, from, codeLength);
    // The unit ends where the next code begins or the bytes end. Zeros before that are padding,
    // since no unit ends with a zero byte.
    int to = at < 0 ? static_cast<int>(bytes.size()) : at;
    while (to > from && bytes[static_cast<size_t>(to - 1)] == 0) --to;
    // The low five bits of the first byte are the type: 0x67 gives 7, a sequence set. Empty units
    // are skipped, so that byte exists.
    if (to > from) units.push_back({from, to - from, bytes[static_cast<size_t>(from)] & 31});
  }
}

int H264Nal::ToAvcc(std::string_view bytes, std::span<const Unit> units, std::span<char> target) {
  size_t written = 0;
  for (const Unit& unit : units) {
    if (unit.Type == TypeSps || unit.Type == TypePps || unit.Type == TypeAud) continue;
    // After -1 the target may already hold the units that did fit.
    if (target.size() - written < static_cast<size_t>(unit.Length) + 4) return -1;
    const std::string length = BigEndian::Write(static_cast<uint64_t>(unit.Length), 4);
    for (std::string_view part : {std::string_view(length), BytesOf(bytes, unit)}) {
      std::ranges::copy(part, target.begin() + static_cast<ptrdiff_t>(written));
      written += part.size();
    }
  }
  return static_cast<int>(written);
}

bool H264Nal::TryGetParameterSets(std::string_view bytes, std::span<const Unit> units, std::string& sequenceSet,
                                  std::string& pictureSet) {
  const auto first = [&](int type) {
    const auto found = std::ranges::find(units, type, &Unit::Type);
    return found == units.end() ? std::string() : std::string(BytesOf(bytes, *found));
  };
  sequenceSet = first(TypeSps);
  pictureSet = first(TypePps);
  // Profile, constraints and level follow the type byte, so a sequence set needs at least four
  // bytes. Both strings are overwritten even if the answer is false.
  return sequenceSet.size() > 3 && !pictureSet.empty();
}

}  // namespace Quelt::HeadsetHub
