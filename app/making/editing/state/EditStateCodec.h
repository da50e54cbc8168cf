#pragma once
#include "app/making/editing/state/EditObjectState.h"

// Nothing in the program uses it now: things keep their state in their own records.
// An object's state as a small JSON document, without its physics. What is as usual is left out, and what others keep
// in the same document stays.
namespace Quelt::Editing::EditStateCodec {

inline constexpr int Version = 1;
// Empty when there is nothing to keep. `existing` is the document that was kept for the object, or empty.
std::string Write(const EditObjectState& state, std::string_view existing = {});
EditObjectState Read(std::string_view json, const EditObjectState& fallback = {});

std::string ToHex(const Color& colour);  // "#rrggbb"

}  // namespace Quelt::Editing::EditStateCodec
