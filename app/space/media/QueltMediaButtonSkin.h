#pragma once
#include "engine/interface/controls/Control.h"

// The look of the small buttons that films and sounds in a space carry: a disc with one icon.
class QueltMediaButtonSkin {
 public:
  static constexpr std::string_view Glyph = "QueltGlyph";
  static void Dress(Button& button, std::string_view what);  // "Listen", "Pause", "View" or "Stop"; once
  static void Mark(Button& button, bool playing);            // of one to listen with: what a click would do
  static std::string_view IconName(std::string_view what);
};
