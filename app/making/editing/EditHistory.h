#pragma once
#include "app/making/editing/EditTarget.h"

namespace Quelt::Editing {

// Something that was done and can be taken back, and done again. Others change the same things meanwhile: each says
// itself whether it still fits.
class IEditCommand : public Object {
 public:
  virtual std::string Describe() const = 0;
  virtual bool IsStaleFor(bool undoing) const = 0;  // somebody has changed what it describes
  virtual bool CanWrite() const { return true; }    // all of it may be changed from here
  virtual void RequestAuthority() {}
  virtual void Undo() = 0;
  virtual void Redo() = 0;
};

enum class EditHistoryOutcome : int32_t {
  Applied = 0,
  Empty = 1,
  AllStale = 2,  // nothing of it still fitted
  NotYours = 3   // somebody has what it needs; it was asked for, and stays next
};

// What was done, for undo and redo.
class EditHistory final : public Object {
 public:
  static constexpr size_t MaxEntries = 60;
  void Push(Own<IEditCommand> command);
  EditHistoryOutcome Undo() { return Step(undo_, redo_, true); }
  EditHistoryOutcome Redo() { return Step(redo_, undo_, false); }
  void Clear();
  bool CanUndo() const { return !undo_.empty(); }
  bool CanRedo() const { return !redo_.empty(); }
  size_t UndoCount() const { return undo_.size(); }
  size_t RedoCount() const { return redo_.size(); }
  Event<> Changed;

 private:
  using Stack = std::vector<Own<IEditCommand>>;  // the newest last
  EditHistoryOutcome Step(Stack& from, Stack& to, bool undoing);
  Stack undo_, redo_;
};

struct EditTransformStep {
  Ref<IEditTarget> Target;
  EditPose Before, After;
};

// Things that were moved, turned or stretched.
class EditTransformCommand final : public IEditCommand {
 public:
  explicit EditTransformCommand(std::vector<EditTransformStep> steps) : steps_(std::move(steps)) {}
  static bool IsWorthRecording(std::span<const EditTransformStep> steps);
  static bool Matches(const EditPose& a, const EditPose& b);

  std::string Describe() const override;
  bool IsStaleFor(bool undoing) const override;
  bool CanWrite() const override;
  void RequestAuthority() override;
  void Undo() override;
  void Redo() override;

 private:
  std::vector<EditTransformStep> steps_;
};

struct EditStateStep {
  Ref<IEditTarget> Target;
  EditObjectState Before, After;
};

// Things whose state was changed.
class EditStateCommand final : public IEditCommand {
 public:
  explicit EditStateCommand(std::vector<EditStateStep> steps) : steps_(std::move(steps)) {}
  std::string Describe() const override;
  bool IsStaleFor(bool undoing) const override;
  bool CanWrite() const override;
  void RequestAuthority() override;
  void Undo() override;
  void Redo() override;

 private:
  std::vector<EditStateStep> steps_;
};

}  // namespace Quelt::Editing
