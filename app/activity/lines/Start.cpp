#include "app/activity/clues/QueltClues.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

std::vector<SceneClue> CluesOf(const DialogueDef& dialogue) {
  std::vector<SceneClue> clues;
  auto add = [&](const std::optional<ClueDef>& clue, const char* kind) {
    if (clue) {
      const std::string where = Quelt::UI::QueltLoc::Get(std::string("kit.source.") + kind, {dialogue.Name()});
      clues.push_back({.def = *clue, .kind = kind, .where = where});
    }
  };
  for (const DialogueNode& node : dialogue.nodes) {
    add(node.clue, SceneClue::Line);
    for (const DialogueReply& reply : node.replies) add(reply.clue, SceneClue::Reply);
  }
  return clues;
}

}  // namespace

void StartActivityLines(Start& start) {
  start.AfterFirstScene([] {
    DialogueLibrary::Boot();
    QueltClues::Register(LibraryClues<DialogueDef>::In(DialogueLibrary::Library(), &CluesOf));
  });
}
