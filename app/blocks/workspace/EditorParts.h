#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/TextField.h"

// Controls that several panels of the block editor have.
struct EditorParts {
  static float PressHeight();  // of buttons and rows: fingers need more
  static constexpr float SearchHeight = 44;
  static TextField& Search(Node& parent, std::string name, std::string_view hintKey);
  static Box& BoxOf(TextField& search);  // what its parent places
};
