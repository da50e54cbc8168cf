#pragma once

namespace Quelt::Creator {

void RegisterScoreBlocks();  // and those of gauges

}  // namespace Quelt::Creator
