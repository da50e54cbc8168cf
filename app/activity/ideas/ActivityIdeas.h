#pragma once

namespace Quelt::Creator {

// Ready-made activities for the window of ideas: a quiz in an area, an escape room, a shop. Their makers rename, move
// and rewrite afterwards what is made here.
void AddActivityIdeas();

}  // namespace Quelt::Creator
