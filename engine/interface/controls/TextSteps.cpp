/*
 * Steps a caret through UTF-8 text by asking ICU for character and word boundaries and by scanning
 * for newlines. Each ICU-based call builds a short-lived Breaks over the text, which borrows a
 * shared iterator and hands back offsets in bytes. Two Breaks of one kind must not live at once,
 * since the later one points the shared iterator at its own text.
 */
#include "engine/interface/controls/TextSteps.h"

#include <unicode/ubrk.h>
#include <unicode/utext.h>

#include "base/Text.h"

namespace {

// Break iterators are dear to open; each kind stays.
class Breaks {
 public:
  Breaks(UBreakIteratorType type, std::string_view text) {
    static UBreakIterator* open[2] = {};
    UErrorCode error = U_ZERO_ERROR;
    UBreakIterator*& kept = open[type == UBRK_WORD];
    if (!kept) kept = ubrk_open(type, "", nullptr, 0, &error);
    iterator_ = kept;
    utext_openUTF8(&text_, text.data(), static_cast<int64_t>(text.size()), &error);
    ubrk_setUText(iterator_, &text_, &error);
  }
  ~Breaks() { utext_close(&text_); }
  Breaks(const Breaks&) = delete;

  // ICU looks strictly beyond the offset, so repeated calls advance; once no boundary is left, the
  // end stands in.
  size_t After(size_t at, size_t end) const {
    int32_t found = ubrk_following(iterator_, static_cast<int32_t>(at));
    return found == UBRK_DONE ? end : static_cast<size_t>(found);
  }
  size_t Before(size_t at) const {
    int32_t found = ubrk_preceding(iterator_, static_cast<int32_t>(at));
    return found == UBRK_DONE ? 0 : static_cast<size_t>(found);
  }

 private:
  UText text_ = UTEXT_INITIALIZER;
  UBreakIterator* iterator_;
};

bool BeginsWord(std::string_view text, size_t at) { return at < text.size() && !Text::IsSpace(Text::Read(text, at)); }

}  // namespace

size_t TextSteps::Next(std::string_view text, size_t at) { return Breaks(UBRK_CHARACTER, text).After(at, text.size()); }
size_t TextSteps::Previous(std::string_view text, size_t at) { return Breaks(UBRK_CHARACTER, text).Before(at); }

size_t TextSteps::NextWord(std::string_view text, size_t at) {
  Breaks words(UBRK_WORD, text);
  // Boundaries lie on both sides of a space: from 0 in "ab cd" the first is 2, a space, and the
  // next, 3, is the answer.
  do {
    at = words.After(at, text.size());
  } while (at < text.size() && !BeginsWord(text, at));
  return at;
}

size_t TextSteps::PreviousWord(std::string_view text, size_t at) {
  Breaks words(UBRK_WORD, text);
  do {
    at = words.Before(at);
  } while (at > 0 && !BeginsWord(text, at));
  return at;
}

size_t TextSteps::LineStart(std::string_view text, size_t at) {
  // At 0 the subtraction would wrap round and search the whole text.
  size_t before = at == 0 ? std::string_view::npos : text.rfind('\n', at - 1);
  return before == std::string_view::npos ? 0 : before + 1;
}

size_t TextSteps::LineEnd(std::string_view text, size_t at) { return std::min(text.find('\n', at), text.size()); }

TextSteps::Range TextSteps::WordAt(std::string_view text, size_t at) {
  if (text.empty()) return {0, 0};
  Breaks words(UBRK_WORD, text);
  // At the very end the last byte is asked instead, so in "ab cd" both 4 and 5 give {3, 5}.
  size_t to = words.After(std::min(at, text.size() - 1), text.size());
  return {words.Before(to), to};
}
