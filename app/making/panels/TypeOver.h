#pragma once
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

// Whoever has just added something names it at once: what they type replaces the name that it was given. On phones and
// in headsets, a keyboard would cover everything else.
inline void TypeOver(TextField& name) {
  if (!DeviceManager::IsDesktop()) return;
  name.selectsAll = true;
  name.StartTyping();
}

}  // namespace Quelt::Creator
