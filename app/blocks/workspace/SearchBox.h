#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/controls/TextField.h"

// The round field of the editor in which one types what to look for.
struct SearchBox {
  static constexpr float Height = 44;
  static TextField& Make(Node& parent, std::string name, std::string_view hintKey);
  static Box& BoxOf(TextField& field);  // what its parent places
};
