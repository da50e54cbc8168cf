#pragma once
#include <unordered_map>
#include <unordered_set>

#include "app/making/editing/QueltRecordCommands.h"
#include "base/Only.h"

// Makes entries for undo of all that is changed of elements while somebody edits, whoever changes it: it listens to the
// elements. An entry is made once an element has been left alone for a moment.
class QueltEditRecorder final : public Component {
 public:
  static constexpr double Quiet = 0.5, GiveUp = 3;  // seconds
  static inline Only<QueltEditRecorder> Instance;

  // As long as one of these lives, what changes is no news: undo itself does it.
  struct Quietly {
    Quietly() { ++quiet_.Get(); }
    ~Quietly() { --quiet_.Get(); }
    Quietly(const Quietly&) = delete;
  };
  static bool IsQuiet() { return quiet_.Get() > 0; }
  // As long as one of these lives, what changes is recorded although nobody edits: somebody else does it for them.
  struct OutsideEditing {
    OutsideEditing() { ++outside_.Get(); }
    ~OutsideEditing() { --outside_.Get(); }
    OutsideEditing(const OutsideEditing&) = delete;
  };
  // What is placed as long as one of these lives is one entry, however long each takes to come.
  struct Together {
    Together() { ++together_.Get(); }
    ~Together() { --together_.Get(); }
    Together(const Together&) = delete;
    // Is part of that entry: scripts, which are no elements.
    void Add(Own<Quelt::Editing::IEditCommand> command) const { along_->push_back(std::move(command)); }
  };
  static bool PlacesTogether() { return together_.Get() > 0; }
  void Hold(RuntimeMadeObject& element, bool held);  // a drag: what it changes is one entry, made after it
  void BeginGroup() { group_ += Recording(); }
  void EndGroup();                                              // what was deleted in between is one entry
  static void Push(Own<Quelt::Editing::IEditCommand> command);  // also when editing has ended since it was begun
  void Flush() { Commit(true); }                                // before undo, and before saving
  // Since it came, somebody else who makes the space has changed or moved it.
  static bool OthersWorkedOn(const RuntimeMadeObject& element);

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Pending {
    Ref<RuntimeMadeObject> made;
    std::shared_ptr<IQueltRecord> before;
    double since, last;
    bool held = false;
  };
  static bool Recording();  // not while nobody edits
  void Forget();            // in the next scene, nothing of it is there
  void Before(RuntimeMadeObject& element);
  void Placed(RuntimeMadeObject& element);
  void Deleting(RuntimeMadeObject& element);
  void Changed(RuntimeMadeObject& element);
  void Commit(bool force);
  void CommitPlaced();
  static inline PerRun<int> quiet_, together_, outside_;
  static inline PerRun<QueltExistenceCommand::Along> along_;

  std::vector<Pending> pending_;
  std::unordered_map<uint64_t, double> changedHere_;  // by nodes: when that was
  std::unordered_set<uint64_t> others_;               // nodes that others have changed
  std::vector<Ref<RuntimeMadeObject>> placed_;
  double placedAt_ = 0;
  std::vector<QueltKeptObject> deleted_;
  int group_ = 0;
};
