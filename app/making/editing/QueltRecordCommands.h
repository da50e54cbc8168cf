#pragma once
#include "app/making/editing/EditHistory.h"
#include "app/making/editing/state/QueltKeptObject.h"
#include "base/PerRun.h"

// Things that undo brings back take a while to come. Until then nothing else is undone.
struct QueltRestoring {
  QueltRestoring() { ++count_.Get(); }
  ~QueltRestoring() { --count_.Get(); }
  QueltRestoring(const QueltRestoring&) = delete;
  static bool Now() { return count_.Get() > 0; }

 private:
  static inline PerRun<int> count_;
};

// An element whose record was changed, from one state to another.
struct QueltRecordStep {
  std::string id;
  Ref<RuntimeMadeObject> made;
  std::shared_ptr<IQueltRecord> before, after;
  RuntimeMadeObject* Live() const;
};

// Changes of elements, other than where they stand.
class QueltRecordCommand final : public Quelt::Editing::IEditCommand {
 public:
  explicit QueltRecordCommand(std::vector<QueltRecordStep> steps, bool withPose = false)
      : steps_(std::move(steps)), withPose_(withPose) {}
  std::string Describe() const override;
  std::string About() const override;
  bool IsStaleFor(bool undoing) const override;
  void Undo() override { Apply(true); }
  void Redo() override { Apply(false); }

 private:
  RuntimeMadeObject* Fitting(const QueltRecordStep& step, bool undoing) const;  // none: somebody has changed it since
  void Apply(bool undoing);
  std::vector<QueltRecordStep> steps_;
  bool withPose_;
};

// Goes along with a change that may let things fall: whoever takes that back finds them where they were.
class QueltPlaceAgain final : public Quelt::Editing::IEditCommand {
 public:
  explicit QueltPlaceAgain(std::vector<QueltRecordStep> stood) : stood_(std::move(stood)) {}
  std::string Describe() const override { return "put back what fell"; }
  bool IsStaleFor(bool undoing) const override { return !undoing; }
  void Undo() override;
  void Redo() override {}

 private:
  std::vector<QueltRecordStep> stood_;  // as it was before
};

// Elements that were placed, or deleted: undoing one is doing the other.
class QueltExistenceCommand final : public Quelt::Editing::IEditCommand {
 public:
  enum class Did { Placed, Deleted, ClearedScene };
  using Along = std::vector<Own<Quelt::Editing::IEditCommand>>;  // what came with them, and goes with them
  QueltExistenceCommand(Did did, std::vector<QueltKeptObject> kept, Along along = {})
      : did_(did), kept_(std::move(kept)), along_(std::move(along)) {}
  std::string Describe() const override;
  bool IsStaleFor(bool undoing) const override;
  void Undo() override;
  void Redo() override;

 private:
  std::vector<RuntimeMadeObject*> Ours() const;
  void Be(bool there);
  static Task<> RestoreAll(std::vector<QueltKeptObject> kept);
  Did did_;
  std::vector<QueltKeptObject> kept_;
  Along along_;
};
