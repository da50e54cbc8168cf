/*
 * Offers the one call that registers the item blocks and their lists.
 */
#pragma once

namespace Quelt::Creator {
void RegisterItemBlocks();
}
