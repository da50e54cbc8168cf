/*
 * Changes the look of a text field that has already been built: the role of its letters, or a sign
 * that it searches.
 */
#include "app/interface/panels/LeadingField.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/controls/Searches.h"

namespace Quelt::Creator {

void LeadWith(TextField& field, UI::TextRole role) {
  // The placeholder gets the same role, so the letters don't change size when typing begins.
  for (const Node* words : {&field.label()->node(), &field.placeholder()->node()}) {
    auto& themed = *words->Get<UI::QueltThemedText>();
    themed.role = role;
    themed.Apply();
  }
}

void ShowItSearches(TextField& field) {
  field.node().Need<Searches>();
  constexpr char32_t Glass = 0xEF7A;
  Label& sign = UI::QueltUIFactory::Icon(*field.node().Child("Row"), "Leading", Glass, 20, UI::ColorRole::TextMuted);
  // New children come last; index 0 moves the sign before the words.
  UI::QueltUIFactory::Size(sign, 22).node().SetIndex(0);
}

}  // namespace Quelt::Creator
