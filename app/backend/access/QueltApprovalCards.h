#pragma once
#include "app/backend/records/Spaces.h"
#include "base/Action.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::Approval {

// What the corners of a card's picture say about who may find a scene.
class QueltApprovalCards {
 public:
  static constexpr std::string_view BadgeName = "ApprovalBadge", VisibilityName = "VisibilityBadge",
                                    SendName = "ApprovalSend";
  static constexpr float Inset = 10;
  // For the owner of a scene: the badge leads to its approval, as does a button where that can be asked for.
  static void OwnScene(Box* cover, const TPScene& scene, const Action<>& open);
  static void OwnSpace(Box* cover, const SimpleTP& space);
  // In a list, where only what is not approved needs a word.
  static void SceneInList(Box* cover, const TPScene& scene);
  // Its owner reads whether others find it; anybody else, whether it asks for a password.
  static void SceneVisibility(Box* cover, const TPScene* scene, bool owner);
  static void Clear(Box* cover);  // of what says whether it is approved
};

}  // namespace Quelt::Approval
