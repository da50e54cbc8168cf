/*
 * Passes a click on its node's button to the nearest TPElement above, and does nothing without
 * one.
 */
#include "app/making/portal/QueltOpenInAllSpaces.h"

#include "app/making/portal/MyTpLister.h"

namespace Quelt::UI {

void QueltOpenInAllSpaces::OnEnable() { node().Get<Button>()->clicked.Listen(this, &QueltOpenInAllSpaces::Open); }

void QueltOpenInAllSpaces::Open() {
  if (auto* card = node().Above<TPElement>()) card->OnClickScenes();
}

}  // namespace Quelt::UI
