#pragma once

namespace Quelt::Creator {

void RegisterGuideBlocks();  // with which scripts lead people somewhere

}  // namespace Quelt::Creator
