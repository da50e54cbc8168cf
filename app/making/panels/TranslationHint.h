#pragma once
#include "app/interface/kit/LocText.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

// A field for words that have no translation yet shows those that people read until then.
class TranslationHint {
 public:
  static TextField& Add(TextField& field, const LocText& words, std::string_view language);
};

}  // namespace Quelt::Creator
