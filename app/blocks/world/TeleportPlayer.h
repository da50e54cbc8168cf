#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

// Puts the player of this device on a thing that is flat, and beside one that isn't.
class TeleportPlayer {
 public:
  static void To(Node& thing);
  // Things that place people themselves, as named points do, which also say where people look then:
  // `TeleportPlayer::placed->Add(&Points::Place)`. True: the player is there.
  static inline PerRun<AnyOf<Node&>> placed;
};
