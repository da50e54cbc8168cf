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

}  // namespace Quelt::UI
