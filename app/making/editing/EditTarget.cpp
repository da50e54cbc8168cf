#include "app/making/editing/EditTarget.h"

namespace Quelt::Editing {

void IEditTarget::Claim() {
  if (IsAlive() && !CanWrite()) RequestAuthority();
}

}  // namespace Quelt::Editing
