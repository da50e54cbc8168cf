/*
 * Puts the words that readers get meanwhile into a field's placeholder, if there are some but none
 * in this language.
 */
#include "app/making/panels/TranslationHint.h"

#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

TextField& TranslationHint::Add(TextField& field, const LocText& words, std::string_view language) {
  auto* hint = dynamic_cast<Label*>(field.placeholder());
  // Tags are off, so that words written by people show as they were typed.
  if (hint && words.In(language).empty() && !words.IsEmpty()) hint->SetTags(false).SetText(words.Get(language));
  return field;
}

}  // namespace Quelt::Creator
