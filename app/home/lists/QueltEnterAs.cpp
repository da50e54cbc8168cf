/*
 * Turns a press on its button into a way into the selected scene: alone, directly online if the
 * button lies below the loader's `waysIn`, or else by pressing the loader's own enter button.
 */
#include "app/home/lists/QueltEnterAs.h"

#include "app/home/lists/RoomJoinPhoton.h"
#include "app/network/RoomManager.h"
#include "base/Log.h"

namespace Quelt::UI {

void QueltEnterAs::OnEnable() {
  if (Button* button = node().Get<Button>()) button->clicked.Listen(this, &QueltEnterAs::Go);
}

void QueltEnterAs::OnDisable() {
  if (Button* button = node().Get<Button>()) button->clicked.Stop(this, &QueltEnterAs::Go);
}

void QueltEnterAs::Go() {
  RoomManager* rooms = RoomManager::Instance.Get();
  // Set before any way in is taken; an empty mode leaves the manager's as it is.
  if (rooms && !mode.empty()) rooms->setMode(mode);
  RoomJoinPhoton* chosen = RoomJoinPhoton::Selected.Get();
  if (solo) {
    if (chosen)
      chosen->startOfflineDirectly();
    else
      Log::Warning("[QueltEnterAs] Nothing is selected to enter alone.");
  } else if (chosen && loader && loader->waysIn && node().IsBelow(*loader->waysIn)) {
    chosen->startOnlineDirectly();
  } else if (loader && loader->EnterBTN) {
    loader->EnterBTN->Press();
  }
}

}  // namespace Quelt::UI
