#pragma once
#include <vector>

#include "app/blocks/language/PageDocument.h"
#include "base/Math.h"
#include "base/PerRun.h"

// Where a block stands: below another one, in a socket of one, or free.
struct BlockSpot {
  std::string below, parent, socket;
  Vector2 at;  // of its upper left corner on the page, upwards
  bool operator==(const BlockSpot&) const = default;
};

// One change of a page, from the hand of a person. Blocks are named by their guid, so that a change still means the
// same when others have edited the page meanwhile.
struct BlockEdit {
  enum Kind : uint8_t { Create, Delete, Move, Value, Lock, Comment } kind = Create;
  std::string first, last;  // the blocks from the one to the other, below one another
  BlockSpot spot;           // where to
  UnifiedBlock script;      // what is created, with all that hangs below it
  std::string socket, value;
};

// What people did, to be taken back and done again. A step is what one gesture did.
class UndoRedoManager {
 public:
  using Step = std::vector<BlockEdit>;  // what takes it back, in that order
  static constexpr size_t MaxHistorySize = 50;
  static UndoRedoManager& Instance();

  void Record(Step back);
  bool CanUndo() const { return !undo_.empty(); }
  bool CanRedo() const { return !redo_.empty(); }
  void Undo() { Go(undo_, redo_); }
  void Redo() { Go(redo_, undo_); }
  void Clear();

 private:
  static void Go(std::vector<Step>& from, std::vector<Step>& to);
  std::vector<Step> undo_, redo_;
};
