#pragma once
#include "engine/render/DrawList.h"

// The sun's shadows: a picture of how far its light gets.
namespace SunMap {

// Draws it for what a camera sees, and notes it in the purpose. Nothing happens where no sun throws shadows.
void Prepare(const Sight& sight, DrawList::Purpose& purpose);

}  // namespace SunMap
