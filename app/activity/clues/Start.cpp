/*
 * Registers the clues that scripts give as one more source, and has the kit's settings read after
 * the first scene.
 */
#include "app/activity/clues/KitSettings.h"
#include "app/activity/clues/QueltClues.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Those that have no place in the space: scripts give them.
class ScriptClues final : public IClueSource {
  std::vector<SceneClue> Clues(const ClueScope&) const override {
    std::vector<SceneClue> clues;
    // Asked anew at each call, so the list follows the settings of the open scene; without a kit
    // it is empty.
    if (const KitSettings* kit = KitSettings::Now()) {
      for (const ClueDef& clue : kit->clues)
        clues.push_back({clue, SceneClue::Script, Quelt::UI::QueltLoc::Get("kit.source.script"), ""});
    }
    return clues;
  }
};

}  // namespace

void StartActivityClues(Start& start) {
  start.Loaded([] { QueltClues::Register(Make<ScriptClues>()); });
  start.AfterFirstScene(&KitSettings::Boot);
}
