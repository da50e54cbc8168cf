#pragma once
#include "app/activity/clues/ClueDef.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/together/PartWatch.h"

namespace Quelt::Creator {

// Lets a creator write the clue that a thing gives. It stores nothing itself.
//
//   ClueEditor::Build(page, {.now = block.clue,
//                            .save = {this, &X::SaveClue},          // gets the changed clue, or none
//                            .redraw = {this, &X::Rebuild},         // builds the controls again
//                            .words = block.text.Get(),             // a new clue begins with them
//                            .hasPicture = !block.pictures.empty()});
class ClueEditor {
 public:
  struct Edit {
    std::optional<ClueDef> now;
    Action<const std::optional<ClueDef>&> save;
    Action<> redraw;
    std::string words;
    bool hasPicture = false;  // the thing has one that the clue can show
    std::string hintKey = "kit.clue.adds.hint";
    PartWatch::Part part = {};  // what gives it, for those that open in a window
  };
  static void Build(Node& page, const Edit& edit);             // a switch, and below it the clue
  static QueltButton& Button(Node& parent, const Edit& edit);  // small; it opens the clue in a window
  static void Open(Edit edit);
  static std::string Language();  // that is being written
};

}  // namespace Quelt::Creator
