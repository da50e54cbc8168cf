#pragma once

namespace Quelt::Creator {

void RegisterDialogueBlocks();

}  // namespace Quelt::Creator
