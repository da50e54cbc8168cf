#pragma once
#include "app/activity/characters/CharacterDef.h"
#include "base/Action.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Chooses the dialogue that a character has: one of the author's own, none, or the one that somebody else gave it. A
// button makes a new one and opens it.
class DialogueRow {
 public:
  // `chosen` may name a version, "d1@3". `picked` gets an id, or nothing for none.
  static void Build(Node& parent, float labelWidth, const CharacterDef& character, const std::string& chosen,
                    const Action<const std::string&>& picked);
  static inline PerRun<Action<const std::string&>> edit;  // said by the studio: opens one of the person's dialogues
};

}  // namespace Quelt::Creator
