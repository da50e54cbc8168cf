#pragma once
#include "engine/scene/Node.h"

class Surroundings;

namespace Quelt::Whiteboard {

// Makes boards of the white faces that come with a building, or with a model that somebody places.
class BoardsOfSpaces {
 public:
  static constexpr std::string_view Kind = "whiteboard", Face = "Whiteboard";  // in its plan, in a model
  static void AddTo(Surroundings& building);
};

// Every element has one, in case that its model has such faces.
class BoardsOfModel final : public Component {
 public:
  void OnCreate() override;

 private:
  void Look();
};

}  // namespace Quelt::Whiteboard
