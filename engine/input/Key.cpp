/*
 * Translates between key numbers and readable names in both directions. NameOf indexes two tables,
 * one for the low numbers and one for the modifiers, and KeyNamed searches by calling NameOf for
 * each number in turn, so a name added to a table is at once known both ways. Nothing here changes
 * while the program runs, and the system's layout plays no part: names follow the places of a US
 * keyboard.
 */
#include "engine/input/Key.h"

#include <cctype>

namespace {

// The position in the table is the number of the key, so the order must follow the enum: "A" is
// entry 4, "Menu" entry 101. The four empty entries in front hold the place of the numbers below
// A; without them each name would slip to another key.
constexpr const char* Names[] = {"",
                                 "",
                                 "",
                                 "",
                                 "A",
                                 "B",
                                 "C",
                                 "D",
                                 "E",
                                 "F",
                                 "G",
                                 "H",
                                 "I",
                                 "J",
                                 "K",
                                 "L",
                                 "M",
                                 "N",
                                 "O",
                                 "P",
                                 "Q",
                                 "R",
                                 "S",
                                 "T",
                                 "U",
                                 "V",
                                 "W",
                                 "X",
                                 "Y",
                                 "Z",
                                 "1",
                                 "2",
                                 "3",
                                 "4",
                                 "5",
                                 "6",
                                 "7",
                                 "8",
                                 "9",
                                 "0",
                                 "Enter",
                                 "Escape",
                                 "Backspace",
                                 "Tab",
                                 "Space",
                                 "-",
                                 "=",
                                 "[",
                                 "]",
                                 "\\",
                                 "#",
                                 ";",
                                 "'",
                                 "`",
                                 ",",
                                 ".",
                                 "/",
                                 "Caps Lock",
                                 "F1",
                                 "F2",
                                 "F3",
                                 "F4",
                                 "F5",
                                 "F6",
                                 "F7",
                                 "F8",
                                 "F9",
                                 "F10",
                                 "F11",
                                 "F12",
                                 "Print Screen",
                                 "Scroll Lock",
                                 "Pause",
                                 "Insert",
                                 "Home",
                                 "Page Up",
                                 "Delete",
                                 "End",
                                 "Page Down",
                                 "Right",
                                 "Left",
                                 "Down",
                                 "Up",
                                 "Num Lock",
                                 "Pad /",
                                 "Pad *",
                                 "Pad -",
                                 "Pad +",
                                 "Pad Enter",
                                 "Pad 1",
                                 "Pad 2",
                                 "Pad 3",
                                 "Pad 4",
                                 "Pad 5",
                                 "Pad 6",
                                 "Pad 7",
                                 "Pad 8",
                                 "Pad 9",
                                 "Pad 0",
                                 "Pad .",
                                 "Left of Z",
                                 "Menu"};
// In the order of the enum from LeftControl on, the four left ones before the four right ones.
constexpr const char* Modifiers[] = {"Left Control",  "Left Shift",  "Left Alt",  "Left Meta",
                                     "Right Control", "Right Shift", "Right Alt", "Right Meta"};

// Compares without regard to spaces and capitals, so "leftShift" equals "Left Shift". It walks
// both texts at once and copies neither.
bool Same(std::string_view a, std::string_view b) {
  size_t i = 0, j = 0;
  while (true) {
    while (i < a.size() && a[i] == ' ') ++i;
    while (j < b.size() && b[j] == ' ') ++j;
    // One text has run out: they are the same only if the other has too, which keeps "F1" apart
    // from "F12". Spaces at the end were skipped just before and don't count.
    if (i == a.size() || j == b.size()) return i == a.size() && j == b.size();
    // tolower is undefined for negative values, which a plain char can have outside ASCII, hence
    // the casts.
    if (std::tolower(static_cast<unsigned char>(a[i++])) != std::tolower(static_cast<unsigned char>(b[j++])))
      return false;
  }
}

}  // namespace

// The result is never null and points to a constant, so it may be kept and must not be freed.
const char* NameOf(Key key) {
  auto number = static_cast<size_t>(key);
  if (number < std::size(Names)) return Names[number];
  // Left Alt is 226, and 226 - 224 = 2 gives the third entry.
  if (key >= Key::LeftControl && key <= Key::RightMeta)
    return Modifiers[number - static_cast<size_t>(Key::LeftControl)];
  // The numbers between the tables, 102 to 223, and those from 232 on have no name.
  return "";
}

// Knows the names in the tables, not those of the enum: "-" is found, "Minus" isn't. The search is
// linear, so it suits the reading of a binding better than a call for each key in each frame.
Key KeyNamed(std::string_view name) {
  if (name.empty()) return Key::None;
  // The counter is an int because a uint8_t would wrap from 255 to 0 and the loop would never end.
  for (int number = 1; number < 256; ++number) {
    Key key = static_cast<Key>(number);
    // Numbers without a name must be passed over: Same ignores spaces, so a name of nothing but
    // spaces would equal an empty one and yield a key that doesn't exist.
    if (const char* own = NameOf(key); *own && Same(own, name)) return key;
  }
  return Key::None;
}
