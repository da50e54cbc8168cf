#pragma once

namespace Quelt::Creator {

void RegisterAnimationTrigger();

}  // namespace Quelt::Creator
