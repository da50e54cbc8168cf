/*
 * Works out the reading direction of UTF-8 text with ICU, either for a whole text by its first
 * strong letter or byte by byte for a paragraph. Both ways first scan the raw bytes, so that text
 * which cannot turn skips ICU. Levels are found on a UTF-16 copy and then spread back over the
 * bytes each unit came from.
 */
#include "engine/interface/text/RightToLeft.h"

#include <unicode/ubidi.h>
#include <unicode/utf8.h>

#include <memory>
#include <string>

namespace {

// A cheap first look: everything before Hebrew is read from the left.
bool MayTurn(std::string_view text) {
  // Continuation bytes end at 0xBF, so only a lead byte can reach 0xD6, the one that opens U+0580.
  for (char c : text) {
    if (static_cast<uint8_t>(c) >= 0xD6) return true;
  }
  return false;
}

}  // namespace

bool RightToLeft::Begins(std::string_view text) {
  if (!MayTurn(text)) return false;
  auto size = static_cast<int32_t>(text.size());
  for (int32_t at = 0; at < size;) {
    UChar32 c;
    U8_NEXT(text.data(), at, size, c);
    // Broken bytes count as neutral, like digits and spaces, and the search goes on behind them.
    const UCharDirection direction = c < 0 ? U_OTHER_NEUTRAL : u_charDirection(c);
    if (direction == U_LEFT_TO_RIGHT) return false;
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

uint8_t RightToLeft::Levels(std::string_view paragraph, std::vector<uint8_t>& levels) {
  levels.clear();
  if (!MayTurn(paragraph)) return 0;
  std::u16string units;
  std::vector<uint32_t> bytes;  // where each unit begins
  auto size = static_cast<int32_t>(paragraph.size());
  for (int32_t at = 0; at < size;) {
    auto from = static_cast<uint32_t>(at);
    UChar32 c;
    U8_NEXT(paragraph.data(), at, size, c);
    if (c < 0) c = 0xFFFD;
    // Both halves of a pair note the same byte, which keeps units and bytes equally long. In the
    // last loop the first half then covers no bytes and the second covers all four.
    if (c > 0xFFFF) {
      units += U16_LEAD(c);
      bytes.push_back(from);
      c = U16_TRAIL(c);
    }
    units += static_cast<char16_t>(c);
    bytes.push_back(from);
  }
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, void (*)(UBiDi*)> order(ubidi_open(), ubidi_close);
  ubidi_setPara(order.get(), units.data(), static_cast<int32_t>(units.size()), UBIDI_DEFAULT_LTR, nullptr, &error);
  // Levels is still empty here, which tells the caller that nothing turns.
  if (U_FAILURE(error) || ubidi_getDirection(order.get()) == UBIDI_LTR) return 0;
  const UBiDiLevel* found = ubidi_getLevels(order.get(), &error);
  if (U_FAILURE(error)) return 0;
  levels.resize(paragraph.size());
  for (size_t i = 0; i < bytes.size(); ++i) {
    const size_t end = i + 1 < bytes.size() ? bytes[i + 1] : paragraph.size();
    for (size_t byte = bytes[i]; byte < end; ++byte) levels[byte] = found[i];
  }
  return ubidi_getParaLevel(order.get());
}
