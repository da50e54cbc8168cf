#pragma once
#include <string>
#include <vector>

#include "base/AnyOf.h"
#include "base/Event.h"
#include "base/PerRun.h"

class Node;

// What features know of things that people carry, whatever hands they have.
struct CarryRules {
  // It can't be taken at this moment, though it may be: who says so shows why.
  static inline PerRun<AnyOf<const Node&>> Refuses;
  // What a thing is called, for the label beside it. Without a name, that says what one does with it.
  static inline PerRun<Event<const Node&, std::string&>> Names;
  // Things that stand in or on a thing, and go along when it is taken. Features add those that they know.
  static inline PerRun<Event<const Node&, std::vector<Node*>&>> Riders;
  // Somebody here lets go of it. Who knows where it belongs puts it there and says so; then it stays there. Nobody else
  // can take it before that.
  static inline PerRun<AnyOf<Node&>> PutAway;
};
