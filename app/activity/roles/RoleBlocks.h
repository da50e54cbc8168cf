#pragma once

namespace Quelt::Creator {

void RegisterRoleBlocks();

}  // namespace Quelt::Creator
