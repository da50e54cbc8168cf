#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "app/activity/voices/VoicePlaces.h"

namespace Quelt::Creator {

// Where words stand in a dialogue: a line, one line of a random step, or a reply. As text "n3", "n3#0", "n5/A". Unlike
// a pointer it stays right while the dialogue changes.
struct DialoguePlace {
  std::string step, reply;
  int variant = -1;
  bool operator==(const DialoguePlace&) const = default;

  std::string Key() const;
  static DialoguePlace Parse(std::string_view key);
  std::vector<VoicePlaces::Line> Near(DialogueDef& dialogue) const;  // of the same step
  // None where it is gone.
  DialogueLine* Line(DialogueDef& dialogue) const;
  LocText* Text(DialogueDef& dialogue) const;
  IVoiced* Voice(DialogueDef& dialogue) const;
  const DialogueLine* Line(const DialogueDef& dialogue) const { return Line(const_cast<DialogueDef&>(dialogue)); }
  const LocText* Text(const DialogueDef& dialogue) const { return Text(const_cast<DialogueDef&>(dialogue)); }
  const IVoiced* Voice(const DialogueDef& dialogue) const { return Voice(const_cast<DialogueDef&>(dialogue)); }
};

}  // namespace Quelt::Creator
