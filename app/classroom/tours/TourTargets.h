#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/interface/canvas/Box.h"

namespace Quelt::Tutorial {

// Finds what a step speaks of among all that the interface shows now, by name: "Close", or "Head/Close" for one below a
// "Head". Tours keep no references to windows, so windows may come, go and be built anew.
class TourTargets {
 public:
  using Boxes = std::vector<Box*>;

  static Boxes Ui(const std::vector<std::string_view>& paths);  // those of them that are shown
  static Box* FindUi(std::string_view path);
  static Box* Under(std::string_view root, std::string_view leaf);  // at any depth
  static Boxes One(Box* box) { return box ? Boxes{box} : Boxes{}; }
  static void Press(Box* button);
  static bool Drawn(const Node& node);  // neither hidden nor too pale to see

  static bool ChatOpen();
  static Box* ChatPanel();
  static void CloseChat();
  static Box* ViewerWindow();  // of pictures
  static void CloseViewer();
};

}  // namespace Quelt::Tutorial
