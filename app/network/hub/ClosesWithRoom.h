#pragma once
#include "app/interface/panels/CreatorModal.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// For windows over something of the room: they don't stay open over the home screen.
inline void ClosesWithRoom(CreatorModal& window) {
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>(&window, [&window](bool in) {
    if (!in && window.IsShown()) window.RaiseClosing();
  }));
}

}  // namespace Quelt::Creator
