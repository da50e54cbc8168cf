#pragma once

namespace Quelt::Creator {

// Offers the scores as ranked lists to the screens of a scene.
void RegisterLeaderboard();

}  // namespace Quelt::Creator
