#pragma once

namespace Quelt::Creator {

// What scripts do with cards, fades, lines, music and calls.
void RegisterPresentBlocks();

}  // namespace Quelt::Creator
