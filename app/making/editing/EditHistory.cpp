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

// ---- what was done

template <class Step>
std::string EditSteps<Step>::Describe() const {
  if (steps_.size() == 1) return std::string(Step::Verb) + " an object";
  return std::string(Step::Verb) + " " + std::to_string(steps_.size()) + " objects";
}

template <class Step>
bool EditSteps<Step>::IsStaleFor(bool undoing) const {
  return std::ranges::any_of(steps_, [&](const Step& step) {
    return !IEditTarget::Lives(step.Target) || !step.StandsAt(undoing ? step.After : step.Before);
  });
}

template <class Step>
bool EditSteps<Step>::CanWrite() const {
  return std::ranges::all_of(
      steps_, [](const Step& step) { return !IEditTarget::Lives(step.Target) || step.Target->CanWrite(); });
}

template <class Step>
void EditSteps<Step>::RequestAuthority() {
  for (const Step& step : steps_) {
    if (step.Target) step.Target->Claim();
  }
}

template <class Step>
void EditSteps<Step>::Undo() {
  for (const Step& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Put(step.Before);
  }
}

template <class Step>
void EditSteps<Step>::Redo() {
  for (const Step& step : steps_) {
    if (IEditTarget::Lives(step.Target)) step.Put(step.After);
  }
}

bool EditTransformCommand::Matches(const EditPose& a, const EditPose& b) {
  constexpr TransformSyncPolicy Tolerance{0.001f, 0.1f, 0.001f};
  return !Tolerance.HasMoved(a, b);
}

bool EditTransformCommand::IsWorthRecording(std::span<const EditTransformStep> steps) {
  return std::ranges::any_of(steps, [](const auto& step) { return !Matches(step.Before, step.After); });
}

bool EditTransformStep::StandsAt(const EditPose& pose) const {
  return EditTransformCommand::Matches(Target->Pose(), pose);
}

template class EditSteps<EditTransformStep>;
template class EditSteps<EditStateStep>;

}  // namespace Quelt::Editing
