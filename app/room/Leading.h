#pragma once

// Who may gather the class, set the room and take away the hands: whoever may host the scene, or makes it. A ready-made
// space has no owner; there it is also the one whose device decides.
namespace Leading {

bool InReadyMadeSpace();
bool May();

}  // namespace Leading
