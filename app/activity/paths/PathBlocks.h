#pragma once

namespace Quelt::Creator {

void RegisterPathBlocks();

}  // namespace Quelt::Creator
