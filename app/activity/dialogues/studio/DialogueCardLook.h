#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "base/Math.h"

namespace Quelt::Creator {

class DialogueStudio;

// The contents of a step's card on the map. Its measures follow from that, so that links find their places before a
// card is built.
struct DialogueCardLook {
  struct Row {  // a way out with words of its own
    std::string port, badge, words;
    bool operator==(const Row&) const = default;
  };
  std::string type, head, tone;
  std::vector<std::string> lines;  // below the head
  std::vector<Row> rows;
  std::vector<std::string> open;  // ways out that lead nowhere
  bool plainExit = false, selected = false;
  bool operator==(const DialogueCardLook&) const = default;

  static constexpr float Pad = 12, HeadHeight = 24, Gap = 8, RowStep = 38, BetweenRows = 6;
  // Under fingers, the rows of the chosen card open: there are its whole words, and each way out can be pulled.
  float rowStep = RowStep;
  float RowHeight() const { return rowStep - BetweenRows; }
  bool IsOpen() const { return rowStep > RowStep; }
  static constexpr float EntryY = 23;  // of its entry and its only exit, below the upper edge
  static float LineHeight();
  static DialogueCardLook Of(const DialogueStudio& studio, const DialogueNode& node, float zoom);  // of the map
  float Width() const { return type == DialogueNode::End ? 216 : 250; }
  float Height() const;
  std::optional<Vector2> Exit(std::string_view port) const;  // from the upper left corner, y down
};

}  // namespace Quelt::Creator
