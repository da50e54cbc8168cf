#pragma once

namespace Quelt::Creator {
void RegisterCounterBlocks();  // that link a counter to a variable, and roll dice
}
