#pragma once
#include "engine/scene/Node.h"

class RoomPlayer;

namespace Quelt::Creator {

class QueltItem;

// Where an item is that somebody has taken from its place.
struct TakenItem {
  bool isMine = false;                 // who plays here carries it
  Node* seen = nullptr;                // on the floor, in a place for items or in somebody else's hand
  const RoomPlayer* holder = nullptr;  // who else carries it
  static TakenItem Of(const QueltItem& item);
  static Node* Seen(Node& thing);  // where people see it now: the thing itself, unless it is an item that was taken
};

}  // namespace Quelt::Creator
