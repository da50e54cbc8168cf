#include "app/making/editing/EditHistory.h"

#include "app/making/editing/EditLog.h"

namespace Quelt::Editing {

void EditHistory::Push(Own<IEditCommand> command) {
  undo_.push_back(std::move(command));
  redo_.clear();
  if (undo_.size() > MaxEntries) undo_.erase(undo_.begin());
  Changed();
}

EditHistoryOutcome EditHistory::Step(Stack& from, Stack& to, bool undoing) {
  if (from.empty()) return EditHistoryOutcome::Empty;
  const size_t before = from.size();
  while (!from.empty() && from.back()->IsStaleFor(undoing)) from.pop_back();
  if (const size_t dropped = before - from.size()) {
    EditLog::Info(EditLogChannel::History, "Dropped " + std::to_string(dropped) + " undo entr" +
                                               (dropped == 1 ? "y" : "ies") +
                                               ": somebody else has changed what they described.");
  }
  auto outcome = EditHistoryOutcome::AllStale;
  if (!from.empty()) {
    const Own<IEditCommand> command = from.back();
    if (!command->CanWrite()) {
      command->RequestAuthority();
      return EditHistoryOutcome::NotYours;
    }
    from.pop_back();
    to.push_back(command);
    undoing ? command->Undo() : command->Redo();
    outcome = EditHistoryOutcome::Applied;
  }
  Changed();
  return outcome;
}

void EditHistory::Clear() {
  if (undo_.empty() && redo_.empty()) return;
  undo_.clear();
  redo_.clear();
  Changed();
}

// ---- both kinds of steps

namespace {

template <class Step>
bool MayWrite(const std::vector<Step>& steps) {
  return std::ranges::all_of(
      steps, [](const Step& step) { return !IEditTarget::Lives(step.Target) || step.Target->CanWrite(); });
}

template <class Step>
void ClaimAll(const std::vector<Step>& steps) {
  for (const Step& step : steps) {
    if (step.Target) step.Target->Claim();
  }
}

std::string Told(const char* what, size_t count) {
  return what + (count == 1 ? std::string(" an object") : " " + std::to_string(count) + " objects");
}

}  // namespace

// ---- places

bool EditTransformCommand::Matches(const EditPose& a, const EditPose& b) {
  constexpr TransformSyncPolicy Tolerance{0.001f, 0.1f, 0.001f};
  return !Tolerance.HasMoved(a, b);
}

bool EditTransformCommand::IsWorthRecording(std::span<const EditTransformStep> steps) {
  return std::ranges::any_of(steps, [](const auto& step) { return !Matches(step.Before, step.After); });
}

std::string EditTransformCommand::Describe() const { return Told("move", steps_.size()); }

bool EditTransformCommand::IsStaleFor(bool undoing) const {
  return std::ranges::any_of(steps_, [&](const EditTransformStep& step) {
    return !IEditTarget::Lives(step.Target) || !Matches(step.Target->Pose(), undoing ? step.After : step.Before);
  });
}

bool EditTransformCommand::CanWrite() const { return MayWrite(steps_); }
void EditTransformCommand::RequestAuthority() { ClaimAll(steps_); }

void EditTransformCommand::Undo() {
  for (const EditTransformStep& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Target->MoveTo(step.Before);
  }
}

void EditTransformCommand::Redo() {
  for (const EditTransformStep& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Target->MoveTo(step.After);
  }
}

// ---- states

std::string EditStateCommand::Describe() const { return Told("edit", steps_.size()); }

bool EditStateCommand::IsStaleFor(bool undoing) const {
  return std::ranges::any_of(steps_, [&](const EditStateStep& step) {
    return !IEditTarget::Lives(step.Target) || step.Target->State() != (undoing ? step.After : step.Before);
  });
}

bool EditStateCommand::CanWrite() const { return MayWrite(steps_); }
void EditStateCommand::RequestAuthority() { ClaimAll(steps_); }

void EditStateCommand::Undo() {
  for (const EditStateStep& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Target->ApplyState(step.Before);
  }
}

void EditStateCommand::Redo() {
  for (const EditStateStep& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Target->ApplyState(step.After);
  }
}

}  // namespace Quelt::Editing
