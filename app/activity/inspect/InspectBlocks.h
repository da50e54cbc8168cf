#pragma once

namespace Quelt::Creator {
void RegisterInspectBlocks();  // that open and end a close look, and hear of it
}
