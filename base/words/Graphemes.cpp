/*
 * Counts what readers see as one character by walking ICU's character boundaries under the root
 * locale, so the machine's language has no say; without an iterator it falls back to Length.
 */
#include "base/words/Graphemes.h"

#include <unicode/brkiter.h>

#include <memory>

#include "base/Text.h"

size_t Text::Graphemes(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> ends(
      icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
  if (U_FAILURE(status)) return Length(text);
  ends->setText(icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())}));
  size_t count = 0;
  while (ends->next() != icu::BreakIterator::DONE) ++count;
  return count;
}
