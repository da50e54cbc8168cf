#pragma once

namespace Quelt::Creator {

void RegisterFilmBlocks();  // the blocks that show films, and those that hear of them

}  // namespace Quelt::Creator
