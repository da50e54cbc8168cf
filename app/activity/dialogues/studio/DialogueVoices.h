#pragma once
#include "base/Object.h"

namespace Quelt::Creator {

class DialogueStudio;
class VoiceHost;

// Records the lines and replies of the dialogue that is open. A voice that arrives after the studio has closed goes
// into the dialogue in the library.
struct DialogueVoices {
  static Own<VoiceHost> HostFor(DialogueStudio& studio);
};

}  // namespace Quelt::Creator
