#pragma once
#include <span>

#include "app/making/editing/state/EditTarget.h"

namespace Quelt::Editing {

// Something that was done and can be taken back, and done again. Others change the same things meanwhile: each says
// itself whether it still fits.
class IEditCommand : public Object {
 public:
  virtual std::string Describe() const = 0;
  virtual std::string About() const { return {}; }  // the name of the thing, if it is one alone
  virtual bool IsStaleFor(bool undoing) const = 0;  // somebody has changed all that it describes
  virtual bool CanWrite() const { return true; }    // all of it may be changed from here
  virtual void RequestAuthority() {}
  virtual void Undo() = 0;
  virtual void Redo() = 0;
};

enum class EditHistoryOutcome : int32_t {
  Applied = 0,
  Empty = 1,
  AllStale = 2,  // nothing of it still fitted
  NotYours = 3,  // somebody has what it needs; it was asked for, and stays next
  Stale = 4      // the last of it no longer fitted; what was done before that waits for who asks again
};

// The changes that were made, for undo and redo. It never goes further back than to the last thing that one did: where
// somebody else has changed that since, one is told so first.
class EditHistory final : public Object {
 public:
  static constexpr size_t MaxEntries = 60;  // changes that can be undone
  void Push(Own<IEditCommand> command);
  EditHistoryOutcome Undo() { return Step(undo_, redo_, true); }
  EditHistoryOutcome Redo() { return Step(redo_, undo_, false); }
  void Clear();
  bool CanUndo() const { return !undo_.empty(); }
  bool CanRedo() const { return !redo_.empty(); }
  size_t UndoCount() const { return undo_.size(); }
  size_t RedoCount() const { return redo_.size(); }
  const std::string& StaleThing() const { return staleThing_; }  // after Stale; empty: several, or one that is gone
  Event<> Changed;

 private:
  using Stack = std::vector<Own<IEditCommand>>;  // the newest last
  EditHistoryOutcome Step(Stack& from, Stack& to, bool undoing);
  Stack undo_, redo_;
  std::string staleThing_;
};

// Things that were changed in one go, each from one value to another.
template <class Step>
class EditSteps : public IEditCommand {
 public:
  explicit EditSteps(std::vector<Step> steps);
  std::string Describe() const final;
  std::string About() const final;
  bool IsStaleFor(bool undoing) const final;
  bool CanWrite() const final;
  void RequestAuthority() final;
  void Undo() final;
  void Redo() final;

 private:
  IEditTarget* Live(size_t step) const;
  std::vector<std::pair<IEditTarget*, const Step*>> Fitting(bool undoing) const;  // that nobody has changed since
  std::vector<Step> steps_;
  std::vector<std::string> ids_;  // what was deleted and brought back is another target of the same id
};

struct EditTransformStep {
  static constexpr const char* Verb = "move";
  Ref<IEditTarget> Target;
  EditPose Before, After;
  // The pose that the makers gave the thing, wherever play has taken it since. Moves begin there.
  static EditPose Home(const IEditTarget& target);
  static bool StandsAt(const IEditTarget& target, const EditPose& pose);
  static void Put(IEditTarget& target, const EditPose& pose);  // play goes on with what isn't changed by it
};

// Things that were moved, turned or stretched.
class EditTransformCommand final : public EditSteps<EditTransformStep> {
 public:
  using EditSteps::EditSteps;
  static bool IsWorthRecording(std::span<const EditTransformStep> steps);
  static bool Matches(const EditPose& a, const EditPose& b);
};

struct EditStateStep {
  static constexpr const char* Verb = "edit";
  Ref<IEditTarget> Target;
  EditObjectState Before, After;
  static bool StandsAt(const IEditTarget& target, const EditObjectState& state) { return target.State() == state; }
  static void Put(IEditTarget& target, const EditObjectState& state) { target.ApplyState(state); }
};

// Things whose state was changed.
using EditStateCommand = EditSteps<EditStateStep>;

}  // namespace Quelt::Editing
