#pragma once

namespace Quelt::Creator {

// Blocks for cards, fades, lines, music and calls.
void RegisterPresentBlocks();

}  // namespace Quelt::Creator
