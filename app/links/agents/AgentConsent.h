#pragma once
#include "app/interface/questions/UnaskedQuestion.h"
#include "base/data/Json.h"

namespace Quelt::Mcp {

// Asks the user before an agent takes them somewhere, or moves their avatar. Such a question comes unasked: it waits
// its turn, can't be answered by accident, and isn't repeated soon after a no.
class AgentConsent {
 public:
  static constexpr double FirstPause = 60, LaterPause = 600;  // seconds after a no

  static Task<bool> Ask(UI::UnaskedQuestion question);
  static Task<Json> OpenScene(Json question);
  static Task<Json> Play(Json question);
  static std::string AgentName(const Json& question);
};

}  // namespace Quelt::Mcp
