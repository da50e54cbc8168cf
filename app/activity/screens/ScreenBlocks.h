#pragma once

namespace Quelt::Creator {

// The blocks with which scripts show things on screens.
void RegisterScreenBlocks();

}  // namespace Quelt::Creator
