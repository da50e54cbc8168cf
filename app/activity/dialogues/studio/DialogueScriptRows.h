#pragma once
#include "app/activity/dialogues/studio/DialoguePlace.h"

namespace Quelt::Creator {

// A dialogue as one reads a play: a row for each step, from the start on. What follows a reply or a condition is
// indented below it; a way back to an earlier step is a row that leads there.
struct ScriptRow {
  enum Kind : uint8_t { Line, Reply, Step, End, Port, Goto, Open, Heading } kind = Line;
  DialoguePlace place;  // Goto: where it leads
  std::string port;     // Port and Open: the exit of the step; Heading: a key of a text
  int depth = 0;

  std::string Key() const;  // none is there twice; of lines and replies that of their place
  bool HasText() const { return kind == Line || kind == Reply; }
  static std::vector<ScriptRow> Of(const DialogueDef& dialogue);  // none without a first step
};

}  // namespace Quelt::Creator
