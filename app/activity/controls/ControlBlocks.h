#pragma once

namespace Quelt::Creator {

// The blocks with which scripts set controls, and hear how people use them.
void RegisterControlBlocks();

}  // namespace Quelt::Creator
