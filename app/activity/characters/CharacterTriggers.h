#pragma once

namespace Quelt::Creator {

// The blocks that hear of characters: somebody comes near, looks at one, or one arrives; and what they say of one.
void RegisterCharacterTriggers();

}  // namespace Quelt::Creator
