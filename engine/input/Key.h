#pragma once
#include <cstdint>
#include <string>

// A key by its place, named after what it prints on a US keyboard. The numbers are those that keyboards send.
enum class Key : uint8_t {
  None,
  A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9, Digit0,
  Enter, Escape, Backspace, Tab, Space, Minus, Equals, LeftBracket, RightBracket, Backslash, Hash, Semicolon, Quote,
  Backquote, Comma, Period, Slash, CapsLock,
  F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  PrintScreen, ScrollLock, Pause, Insert, Home, PageUp, Delete, End, PageDown, Right, Left, Down, Up,
  NumLock, PadDivide, PadMultiply, PadMinus, PadPlus, PadEnter,
  Pad1, Pad2, Pad3, Pad4, Pad5, Pad6, Pad7, Pad8, Pad9, Pad0, PadPeriod, LeftOfZ, Menu,
  LeftControl = 224, LeftShift, LeftAlt, LeftMeta, RightControl, RightShift, RightAlt, RightMeta
};

const char* NameOf(Key key);         // "A", "Left Shift"; empty for none
Key KeyNamed(std::string_view name);  // however it is written: "leftShift", "Left Shift", "e"; None if unknown
