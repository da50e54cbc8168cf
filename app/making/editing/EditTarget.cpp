/*
 * Requests authority over a living target and does nothing for a dead one.
 */
#include "app/making/editing/EditTarget.h"

namespace Quelt::Editing {

void IEditTarget::Claim() {
  if (IsAlive()) RequestAuthority();
}

}  // namespace Quelt::Editing
