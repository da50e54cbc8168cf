#pragma once
#include "app/interface/panels/CreatorUI.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// Parts that the windows and tools of the kit share.
struct KitParts {
  static void ListenToSources();  // of clues
  static void AddHud();           // the ways to the window: a button, a key, a tile
  static void AddBlocks();
  static constexpr const char* Between = "  ·  ";                       // stands between words in a line
  static std::string Joined(std::initializer_list<std::string> parts);  // those that aren't empty
  static Label& OneLine(Label& label);
  static std::string KeyName();  // that opens the window, as it is written on this keyboard
  static std::string SubjectOf(const RuntimeMadeObject& thing);  // of photos and scans: "char:12", "object:7"
  static Color ColourOf(const std::string& hex);                 // cyan, if that is none
  static void Tint(Label& words, Color colour);                  // one of its own, whatever the theme says
};

}  // namespace Quelt::Creator
