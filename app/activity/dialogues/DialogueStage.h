#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

class DialogueBubble;

// The cast of a dialogue: ids of placed characters, by the speaker's id.
using DialogueCast = std::map<std::string, std::string>;

// The characters of a dialogue as they stand here: whom they look at, and what hangs over their heads. They are looked
// up whenever they are needed, since who comes late knows the dialogue before the characters are there.
class DialogueStage {
 public:
  using Dialogue = std::shared_ptr<const DialogueDef>;
  DialogueStage(Dialogue dialogue, DialogueCast cast) : dialogue_(std::move(dialogue)), cast_(std::move(cast)) {}

  // Finds only characters with a body: the others can't be seen.
  QueltCharacter* Playing(std::string_view speaker) const;
  QueltCharacter* First() const;
  QueltCharacter* SpeakerOf(const DialogueLine& line) const;

  // While a line is said: its speaker looks where the line says, in its mood, and the others at the speaker.
  // `listener`: who is talked to.
  void Look(const DialogueLine& line, Node* listener) const;
  void LookAway() const;  // they look around as usual
  void HideBubbles(const QueltCharacter* but = nullptr) const;

 private:
  template <class F>
  void Each(F call) const;
  Dialogue dialogue_;
  DialogueCast cast_;
};

}  // namespace Quelt::Creator
