#pragma once
#include "app/interface/kit/LocText.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::UI {

// A text of the program as words of a creator: each reader gets them in their own language until somebody changes them.
inline Creator::LocText InEveryLanguage(std::string_view key, const QueltLoc::Arguments& arguments = {}) {
  Creator::LocText text;
  for (const auto& [code, name] : QueltLoc::Available) text.Set(code, QueltLoc::GetIn(code, key, arguments));
  return text;
}

// Whether the program itself says both, for one thing: "Tasks 2" and "Tâches 2", "You are a teacher"...
bool IsOneText(std::string_view language, std::string_view words, std::string_view other, std::string_view itsWords);

// Somebody writes in one language. Where others still have words of the program, these go: everybody reads the new
// ones.
inline void WriteForAll(Creator::LocText& text, std::string_view language, std::string_view typed) {
  const std::string before = text.In(language);
  if (before == typed) return;
  text.Set(language, typed);
  for (const auto& [code, name] : QueltLoc::Available) {
    if (!typed.empty() && code != language && IsOneText(language, before, code, text.In(code))) text.Set(code, "");
  }
}

}  // namespace Quelt::UI
