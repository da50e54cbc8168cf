#pragma once
#include <map>
#include <unordered_map>
#include <vector>

#include "app/blocks/language/PageDocument.h"
#include "app/blocks/pages/EditDeltas.h"
#include "base/Action.h"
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
  UnifiedBlock script;      // what is created or deleted, with all that hangs below it
  std::string socket, value;
};

// The changes that the person here made to each page, for undo and redo. A step is what one gesture did. What others
// have changed since is never taken back with it.
class UndoRedoManager {
 public:
  using Step = std::vector<BlockEdit>;          // what takes it back, in that order
  static constexpr size_t MaxHistorySize = 50;  // changes that can be undone
  static UndoRedoManager& Instance();

  void Record(Step back);
  void Record(Action<> back, Action<> again);  // something else that was done to the page
  bool CanUndo() const { return !Open().undo.empty(); }
  bool CanRedo() const { return !Open().redo.empty(); }
  void Undo();
  void Redo();
  void Clear() { pages_.clear(); }
  void Forget(const std::string& pageId) { pages_.erase(pageId); }  // it came anew, from others
  void NoteOthers(const BatchPayload& edits);

 private:
  struct Recorded {
    Step step;
    int64_t at = 0;
    Action<> deed, opposite;  // instead of a step
  };
  struct History {
    std::vector<Recorded> undo, redo;
    std::unordered_map<std::string, int64_t> others;  // when they changed a block, and what of it
  };
  void Keep(Recorded done);
  History& Open() const;  // of the open page
  static bool IsTheirs(const History& history, const BlockEdit& edit, int64_t since);
  void Go(std::vector<Recorded> History::* from, std::vector<Recorded> History::* to);
  mutable std::map<std::string, History> pages_;
  int64_t now_ = 0;  // counts edits
};
