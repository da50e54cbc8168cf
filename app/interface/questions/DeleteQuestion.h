#pragma once
#include <string>

#include "base/Task.h"

namespace Quelt::UI {

// Asks with "Delete" and "Cancel". False as well if something else takes the question's place.
Task<bool> MeansToDelete(std::string title, std::string message);

}  // namespace Quelt::UI
