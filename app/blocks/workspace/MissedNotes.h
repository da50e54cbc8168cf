#pragma once
#include <string>
#include <vector>

class Workspace;

// Beside scripts that were sent a message while they still ran, for a while: why nothing happened.
struct MissedNotes {
  static void Show(const Workspace& page, const std::vector<std::string>& heads);  // in each frame
};
