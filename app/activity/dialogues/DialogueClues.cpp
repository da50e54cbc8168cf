/*
 * Gathers the clues attached to the lines and replies of a dialogue and offers them to QueltClues.
 * RegisterDialogueClues hands over the dialogue library with two functions: one lists the clues of
 * a dialogue, the other names the dialogues of the characters present.
 */
#include "app/activity/dialogues/DialogueClues.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/clues/QueltClues.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

namespace {

// A line's clue comes before those of its replies, in the order of the nodes. Where no clue is
// set, nothing is added.
std::vector<SceneClue> CluesOf(const DialogueDef& dialogue) {
  std::vector<SceneClue> clues;
  auto add = [&](const std::optional<ClueDef>& clue, const char* kind) {
    if (clue) {
      const std::string where = UI::QueltLoc::Get(std::string("kit.source.") + kind, {dialogue.Name()});
      clues.push_back({.def = *clue, .kind = kind, .where = where});
    }
  };
  for (const DialogueNode& node : dialogue.nodes) {
    add(node.clue, SceneClue::Line);
    for (const DialogueReply& reply : node.replies) add(reply.clue, SceneClue::Reply);
  }
  return clues;
}

// The dialogues that the characters of this scene offer.
std::vector<std::string> OfCharacters() {
  // Two characters with the same dialogue put it in twice.
  std::vector<std::string> dialogues;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    if (character->Def() && !character->Def()->behaviour.dialogue.empty())
      dialogues.push_back(character->Def()->behaviour.dialogue);
  }
  return dialogues;
}

}  // namespace

void RegisterDialogueClues() {
  QueltClues::Register(LibraryClues<DialogueDef>::In(DialogueLibrary::Library(), &CluesOf, &OfCharacters));
}

}  // namespace Quelt::Creator
