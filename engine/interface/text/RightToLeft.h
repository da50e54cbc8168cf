#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

// In which direction texts are read. Labels need none of this: TextLayout puts the letters of Arabic and Hebrew in
// their places, wherever they stand in a text.
namespace RightToLeft {

// Whether a text is read from the right: its first letter says so, whatever pictures or numbers stand before it.
bool Begins(std::string_view text);

// For each byte of a paragraph how deep it lies in changes of direction; what is odd is read from the right. Answers
// the level of the paragraph itself. Empty when all of it is read from the left.
uint8_t Levels(std::string_view paragraph, std::vector<uint8_t>& levels);

}  // namespace RightToLeft
