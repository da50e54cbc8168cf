#pragma once
#include <optional>

#include "engine/models/Model.h"

namespace QUELT::GlbTools {

// Collision shapes that makers of models add as plain meshes. Nobody may ever see them.
class GlbColliders {
 public:
  static constexpr std::string_view Prefix = "COL_";
  static std::vector<Node*> Find(const Node* root);  // hidden ones too
  static void Remove(const Node* root);              // at once, with what hangs below them
};

// Places models the way all of the program does.
class GlbScenes {
 public:
  // The scene to place by its number; none leaves the choice to the model.
  static std::optional<int> Pick(const Model& import);
  // Asleep until `SetActive(true)`. None where nothing could be placed. Who builds colliders asks to keep their nodes,
  // and whoever covers the world doesn't mind frames that take long.
  static Task<Ref<Node>> InstantiateAsync(Own<Model> import, Ref<Node> parent, bool colliders = false,
                                          bool unbroken = false);
};

}  // namespace QUELT::GlbTools
