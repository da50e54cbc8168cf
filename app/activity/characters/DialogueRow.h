#pragma once
#include "base/Action.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Chooses the dialogue that a character has: one of the author's own, none, or the one that somebody else gave it.
class DialogueRow {
 public:
  // What is chosen may name a version, "d1@3". `picked` gets an id, or nothing for none.
  static void Build(Node& parent, float labelWidth, const std::string& chosen,
                    const Action<const std::string&>& picked);
};

}  // namespace Quelt::Creator
