/*
 * Brings texts to one form in which they can be compared byte by byte. Compatible folds variant
 * forms of letters by NFKC, Plain drops direction and break signs and makes each run of spaces
 * one, and Key lowers the case, so that Holds needs no more than a search for bytes.
 */
#include "base/words/SearchText.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>

#include <cstring>

#include "base/Text.h"

namespace {

// They only say in which direction a text runs, or where it may break.
bool IsSign(char32_t c) {
  return c == 0xAD || c == 0x61C || (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
         (c >= 0x2060 && c <= 0x2069) || c == 0xFEFF;
}

std::string Compatible(std::string_view text) {
  // NFKC leaves ASCII as it is, so such text skips ICU.
  if (std::ranges::all_of(text, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; }))
    return std::string(text);
  std::string result;
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* form = icu::Normalizer2::getNFKCInstance(status);
  icu::StringByteSink<std::string> sink(&result);
  if (U_SUCCESS(status))
    form->normalizeUTF8(0, {text.data(), static_cast<int32_t>(text.size())}, sink, nullptr, status);
  return U_SUCCESS(status) ? result : std::string(text);
}

}  // namespace

std::string SearchText::Plain(std::string_view text) {
  std::string line;
  line.reserve(text.size());
  bool gap = false;
  for (char32_t c : Text::Characters(Compatible(text))) {
    if (Text::IsSpace(c)) {
      // A space is written when the next letter comes, so none stands at either end: " a \n b "
      // gives "a b".
      gap = !line.empty();
    } else if (!IsSign(c)) {
      if (std::exchange(gap, false)) line += ' ';
      Text::Add(line, c);
    }
  }
  return line;
}

std::string SearchText::Key(std::string_view text) { return Text::Lower(Plain(text)); }

bool SearchText::Holds(std::string_view key, std::string_view wanted) {
  return memmem(key.data(), key.size(), wanted.data(), wanted.size()) != nullptr;
}
