#include "app/lab/core/LabEdit.h"

#include "app/making/panels/CreatorEdit.h"

namespace Quelt::Interactables {

bool LabEdit::Owner() { return Creator::CreatorEdit::Editing() && !*Preview; }

}  // namespace Quelt::Interactables
