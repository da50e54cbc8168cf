#pragma once
#include <array>
#include <span>

#include "engine/input/Key.h"

// The keyboard as it is in this frame. Without one nothing is ever pressed.
namespace Keyboard {

bool Present();
bool Held(Key key);
bool WentDown(Key key);
bool WentUp(Key key);
bool AnyWentDown();
// Says that it was meant for the caller: nobody else sees it pressed until it is let go and struck again.
void Take(Key key);
// Also when it was let go within this frame: on a slow machine a whole chord fits into one.
inline bool With(Key left, Key right) { return Held(left) || Held(right) || WentUp(left) || WentUp(right); }
inline bool Shift() { return With(Key::LeftShift, Key::RightShift); }
inline bool Control() { return With(Key::LeftControl, Key::RightControl); }
inline bool Alt() { return With(Key::LeftAlt, Key::RightAlt); }
inline bool Meta() { return With(Key::LeftMeta, Key::RightMeta); }

// The strokes of this frame, in order, for text fields: a key, repeats included, or typed text.
struct Stroke {
  Key key = Key::None;
  bool repeated = false;
  std::string text;
  // Held at that moment: on a slow machine, many strokes fit into one frame. Meta counts as Control.
  bool shift = false, control = false, alt = false;
};
std::span<const Stroke> Strokes();
bool Struck(Key key);            // also again and again, while it is held
const std::string& Composing();  // text of an input method that isn't typed yet

// The letters that the keys print. `layout` is another text whenever that has changed.
const std::string& Layout();
Key Printing(std::string_view letter);              // the key that prints it, small or capital; None if no key does
bool WentDown(std::string_view letter, Key usual);  // the key that prints it, or the usual one where none does
std::string Label(Key key);                         // what stands on it: "W", on a French keyboard "Z"

// A printed character for each key, 0 where it prints none.
using Prints = std::array<char32_t, 256>;
Prints UsPrints();

}  // namespace Keyboard
