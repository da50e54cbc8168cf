/*
 * Asks for authority over a thing, unless it is already being deleted.
 */
#include "app/making/editing/state/EditTarget.h"

namespace Quelt::Editing {

void IEditTarget::Claim() {
  if (IsAlive()) RequestAuthority();
}

}  // namespace Quelt::Editing
