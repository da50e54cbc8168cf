#pragma once
#include <string>

class Canvas;

namespace Quelt::Creator {

// For a panel over the room in which people make things: it has the letters of studios, and buttons for fingers.
Canvas& WorkCanvas(std::string name);

}  // namespace Quelt::Creator
