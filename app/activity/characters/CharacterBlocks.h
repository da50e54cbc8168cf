#pragma once
#include "app/activity/characters/QueltCharacter.h"

namespace Quelt::Creator {

// What blocks about characters share, also those of dialogues and gauges.
struct CharacterFlowBlocks {
  // None, with a line in the log, where no such character is in the room. An empty name is nobody.
  static QueltCharacter* Of(std::string_view nameOrId, std::string_view block);
  // The person whom a block means by "the player": who caused the script, else who is nearest. None outside a room.
  static RoomPlayer* PlayerFor(const ScriptRun& run, const QueltCharacter* character);
  static Node* BodyOf(const RoomPlayer* player);  // none: of who plays here

  // "@player", "point:" and an id, "char:" and an id, "obj:" and the name of a thing.
  struct Target {
    Node* place = nullptr;  // none: it isn't there
    RoomPlayer* player = nullptr;
    QueltPoint* point = nullptr;
  };
  static Target Resolve(std::string_view target, const ScriptRun& run, const QueltCharacter* character);

  static void Register();
};

}  // namespace Quelt::Creator
