/*
 * Owner goes by edit mode, but Preview overrules it.
 */
#include "app/lab/core/LabEdit.h"

#include "app/interface/focus/EditMode.h"

namespace Quelt::Interactables {

bool LabEdit::Owner() { return EditMode::IsOn() && !*Preview; }

}  // namespace Quelt::Interactables
