#include "app/interface/panels/LeadingField.h"

#include "app/interface/kit/QueltThemed.h"

namespace Quelt::Creator {

void LeadWith(TextField& field, UI::TextRole role) {
  for (const Node* words : {&field.label()->node(), &field.placeholder()->node()}) {
    auto& themed = *words->Get<UI::QueltThemedText>();
    themed.role = role;
    themed.Apply();
  }
}

}  // namespace Quelt::Creator
