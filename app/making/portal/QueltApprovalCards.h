#pragma once
#include "app/entry/backend/records/Spaces.h"
#include "engine/interface/Box.h"

namespace Quelt::Approval {

// What the corners of a card's picture say about who may find a scene.
class QueltApprovalCards {
 public:
  static constexpr std::string_view VisibilityName = "VisibilityBadge";
  static constexpr float Inset = 10;
  // Its owner reads whether others find it; anybody else, whether it asks for a password.
  static void SceneVisibility(Box* cover, const TPScene* scene, bool owner);
};

}  // namespace Quelt::Approval
