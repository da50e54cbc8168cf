#pragma once
#include <string>
#include <string_view>
#include <vector>

// Arabic for labels, which write all characters from left to right as they stand. The steps are apart, because
// callers decide which stretches of a text are turned:
//   auto marks = TakeMarks(letters); Join(letters); PutBack(marks, letters); drawn = Order(letters);
namespace RightToLeft {

struct Mark {
  size_t at;
  char32_t mark;
};
// Vowel signs stand between letters that join: they are taken out first.
std::vector<Mark> TakeMarks(std::u32string& letters);
// Each letter becomes its isolated, initial, middle or final form.
void Join(std::u32string& letters);
void PutBack(const std::vector<Mark>& marks, std::u32string& letters);
// In the order of display, with lam and alef as one letter, numbers and foreign words in their own direction.
std::u32string Order(const std::u32string& letters);

// Whether a text is read from the right: its first letter says so.
bool Begins(std::string_view text);

// All of it for a label that lays out from the right: each paragraph as it is seen, turned round.
std::string FromItsEnd(std::string_view text);

// A line while somebody types it, in the order of display: one letter for each that was typed, so that a caret can
// stand between them.
struct TypedLine {
  explicit TypedLine(std::string_view text);
  size_t CaretAt(size_t byte) const;  // in `shown`, for a place in the text
  size_t ByteOf(size_t caret) const;  // the way back, or to the place next to it

  std::string shown;
  struct Letter {
    size_t from, seenFrom, seenTo;  // its first byte in the text; its bytes in `shown`
    bool back;                      // it is read from the right
  };
  std::vector<Letter> letters;  // as typed

 private:
  size_t size_;
};

}  // namespace RightToLeft
