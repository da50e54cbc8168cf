#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"

class RuntimeMadeObject;

namespace Quelt::Whiteboard {

// Whoever deletes a board and thinks better of it gets it back with what was on it.
class DeletedBoards {
 public:
  static void Keep(RuntimeMadeObject& element);  // somebody here is about to delete it
  static void GiveBack(QueltWhiteboard& board);  // it stands, and the room knows it
  static void Forget();
};

}  // namespace Quelt::Whiteboard
