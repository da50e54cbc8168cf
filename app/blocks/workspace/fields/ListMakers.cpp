/*
 * Fills ChoiceField::makers from one table of tools. Each list that a tool names becomes a key
 * with the prefix "creator.", and its entry holds the tool's label key and an action that closes
 * the commands, if there are any, and then goes to the tool.
 */
#include "app/blocks/workspace/fields/ListMakers.h"

#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/making/panels/QueltEditRail.h"

using Quelt::Creator::QueltEditRail;

namespace {

struct Tool {
  std::string_view id, labelKey;
  std::vector<std::string_view> lists;
};

}  // namespace

void ListMakers::Register() {
  const Tool tools[]{
      {"characters", "characters.panel.title", {"characters", "character_phrases", "character_gestures"}},
      {"dialogues", "dialogues.library.title", {"dialogues"}},
      {"documents", "docs.panel.title", {"docs", "doc_boards", "doc_kbs"}},
      {"hunts", "items.hunt.panel.title", {"hunts"}},
      {"items", "items.library.title", {"items", "items_any", "items_tags", "placed_items"}},
      {"objectives", "objectives.panel.title", {"objective_lists", "objective_tasks"}},
      {"players", "players.setup.title", {"roles", "teams"}},
      {"points", "paths.panel.title", {"paths", "points"}},
      {"presentation", "present.panel.title", {"cards", "cutscenes", "music_tracks", "narration_lines"}},
      {"quizzes", "quiz.library.title", {"quizzes", "quiz_questions"}},
      {"scoring", "score.setup.title", {"badges", "scores", "skills"}},
      {"zones", "zones.panel.title", {"gates", "turnstiles", "zones"}}};
  for (const Tool& tool : tools) {
    // The action outlives this loop and its table, so it owns a copy of the id instead of
    // referring to `tool`.
    const Action<> go([id = std::string(tool.id)] {
      if (CommandsManager::Instance) CommandsManager::Instance->Close();
      QueltEditRail::GoTo(id);
    });
    // The tool "zones" gives creator.gates, creator.turnstiles and creator.zones, with the same
    // action in each. A key that is there already gets the new entry.
    for (const std::string_view list : tool.lists)
      (*ChoiceField::makers)["creator." + std::string(list)] = {std::string(tool.labelKey), go, true};
  }
}
