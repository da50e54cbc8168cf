#pragma once

namespace Quelt::Creator {

// The clues that lines and answers give, for all who list the clues of a space.
void RegisterDialogueClues();

}  // namespace Quelt::Creator
