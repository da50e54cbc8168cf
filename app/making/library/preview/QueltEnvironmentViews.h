#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

// The places in a large model from which its makers want it seen: nodes by the name of "VIEW_...".
class QueltEnvironmentViews {
 public:
  static constexpr std::string_view Prefix = "VIEW_";
  static std::vector<Node*> Find(const Node* root);  // by name, hidden ones too
  static std::string Label(std::string_view name);   // "VIEW_2_LivingRoom_3": "Living room 3"

  struct Arrival {
    Vector3 position, forward{0, 0, 1};
  };
  // The arrival point, read from a model's file without loading the model. None if the file has none.
  static std::optional<Arrival> ArrivalOf(const std::string& path);
};
