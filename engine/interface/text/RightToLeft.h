#pragma once
#include <string>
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

}  // namespace RightToLeft
