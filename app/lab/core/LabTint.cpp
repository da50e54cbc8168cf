/*
 * Colours the target's material whenever the named parameter changes, on a copy made the first
 * time.
 */
#include "app/lab/core/LabTint.h"

#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

void LabTint::OnLab(LabObject& lab, const LabChange& change) {
  if (!change.Has(param) || !target || !target->material()) return;
  if (!*own_) {
    own_ = target->material()->Copy();  // others may wear the same
    target->SetMaterial(*own_);
  }
  Color colour = LabLight::Tint(lab.Text(param));
  // The tint's own alpha is replaced, so `alpha` holds for each colour.
  colour.a = alpha;
  (*own_)->SetColor(colour);
}

}  // namespace Quelt::Interactables
