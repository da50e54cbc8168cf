#pragma once
#include "base/Object.h"

namespace Quelt::Creator {

class QuizStudio;
class VoiceHost;

// Records what is said in a quiz. A question's own voice has its id for a place.
namespace QuizVoices {
Own<VoiceHost> HostFor(QuizStudio& studio);
}

}  // namespace Quelt::Creator
