#pragma once
#include <string>

#include "app/backend/records/Spaces.h"
#include "app/interface/kit/QueltTheme.h"

namespace Quelt::Approval {

// Whether a scene has been approved for everybody, and how that is shown.
class QueltSceneApproval {
 public:
  static constexpr std::string_view Draft = "draft", Sent = "sent", Approved = "approved", Rejected = "rejected",
                                    Revoked = "revoked";

  static std::string_view StateOf(const TPScene& scene);  // as the backend says it, even a word that nobody knows here
  static bool IsListed(const TPScene& scene) { return StateOf(scene) == Approved; }

  static std::string BadgeWords(std::string_view state);
  static const char* BadgeIcon(std::string_view state);
  static UI::ColorRole BadgeRole(std::string_view state);
};

}  // namespace Quelt::Approval
