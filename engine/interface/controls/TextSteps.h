#pragma once
#include <string_view>

// Finds the places where a caret may stand in a text, in bytes: never within one character as readers see it.
namespace TextSteps {

size_t Next(std::string_view text, size_t at);
size_t Previous(std::string_view text, size_t at);
size_t NextWord(std::string_view text, size_t at);      // the beginning of the next word, or the end
size_t PreviousWord(std::string_view text, size_t at);  // the beginning of this word, or of the one before
size_t LineStart(std::string_view text, size_t at);     // of the line as it was written
size_t LineEnd(std::string_view text, size_t at);
struct Range {
  size_t from, to;
};
Range WordAt(std::string_view text, size_t at);

}  // namespace TextSteps
