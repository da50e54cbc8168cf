#pragma once

namespace Quelt::Creator {

// The blocks that open what is closed and switch zones, and those that hear who goes where.
void RegisterZoneBlocks();

}  // namespace Quelt::Creator
