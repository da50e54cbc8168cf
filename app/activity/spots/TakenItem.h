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
  static Node* Seen(const QueltItem& item);  // the same, or the item itself while it is in its place
};

}  // namespace Quelt::Creator
