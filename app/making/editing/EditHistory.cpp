/*
 * Keeps one stack of commands to undo and one to redo, and checks before each use whether the
 * things still stand as the command left them. Both directions run through Step, which moves a
 * command from one stack to the other. A command holds a step for each thing and acts on those
 * that fit: for undo a thing must stand at After, for redo at Before. What fitting means, and how
 * a value is put back, each step type decides in StandsAt and Put.
 */
#include "app/making/editing/EditHistory.h"

#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/state/EditLog.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"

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
  // Noted before anything is dropped, as the command that knows the name may go with it.
  staleThing_ = from.back()->About();
  while (!from.empty() && from.back()->IsStaleFor(undoing)) from.pop_back();
  // Once something was dropped, nothing is undone in this call. With A, B and C on the stack and B
  // and C stale, both go, A waits for the next call, and the name is cleared because it would tell
  // of C alone.
  if (const size_t dropped = before - from.size()) {
    EditLog::Info(EditLogChannel::History, "Dropped " + std::to_string(dropped) + " undo entr" +
                                               (dropped == 1 ? "y" : "ies") +
                                               ": somebody else has changed what they described.");
    if (dropped > 1) staleThing_.clear();
    Changed();
    return from.empty() ? EditHistoryOutcome::AllStale : EditHistoryOutcome::Stale;
  }
  const Own<IEditCommand> command = from.back();
  if (!command->CanWrite()) {
    command->RequestAuthority();
    return EditHistoryOutcome::NotYours;
  }
  from.pop_back();
  to.push_back(command);
  undoing ? command->Undo() : command->Redo();
  Changed();
  return EditHistoryOutcome::Applied;
}

void EditHistory::Clear() {
  if (undo_.empty() && redo_.empty()) return;
  undo_.clear();
  redo_.clear();
  Changed();
}

// ---- what was done

template <class Step>
EditSteps<Step>::EditSteps(std::vector<Step> steps) : steps_(std::move(steps)) {
  for (const Step& step : steps_) ids_.push_back(step.Target ? step.Target->Id() : "");
}

template <class Step>
IEditTarget* EditSteps<Step>::Live(size_t step) const {
  const Ref<IEditTarget>& target = steps_[step].Target;
  return IEditTarget::Lives(target) ? target.Get() : QueltEditTarget::Find(ids_[step]);
}

template <class Step>
std::string EditSteps<Step>::Describe() const {
  if (steps_.size() == 1) return std::string(Step::Verb) + " an object";
  return std::string(Step::Verb) + " " + std::to_string(steps_.size()) + " objects";
}

template <class Step>
std::string EditSteps<Step>::About() const {
  const IEditTarget* target = steps_.size() == 1 ? Live(0) : nullptr;
  const auto* element = target ? target->node().Get<RuntimeMadeObject>() : nullptr;
  return element ? element->myName : "";
}

template <class Step>
std::vector<std::pair<IEditTarget*, const Step*>> EditSteps<Step>::Fitting(bool undoing) const {
  std::vector<std::pair<IEditTarget*, const Step*>> fitting;
  for (size_t i = 0; i < steps_.size(); ++i) {
    IEditTarget* target = Live(i);
    // Things that no longer fit are passed over one by one: if two of five have been changed
    // since, the other three are still undone.
    if (target && Step::StandsAt(*target, undoing ? steps_[i].After : steps_[i].Before))
      fitting.emplace_back(target, &steps_[i]);
  }
  return fitting;
}

template <class Step>
bool EditSteps<Step>::IsStaleFor(bool undoing) const {
  return Fitting(undoing).empty();
}

template <class Step>
bool EditSteps<Step>::CanWrite() const {
  const auto may = [](const auto& one) { return one.first->CanWrite(); };
  // It isn't told the direction, so what fits either way has to be writable.
  return std::ranges::all_of(Fitting(true), may) && std::ranges::all_of(Fitting(false), may);
}

template <class Step>
void EditSteps<Step>::RequestAuthority() {
  for (const bool undoing : {true, false}) {
    for (const auto& [target, step] : Fitting(undoing)) target->Claim();
  }
}

template <class Step>
void EditSteps<Step>::Undo() {
  // Fitting is worked out once, before the first Put, so putting a parent back can't make a child
  // under it seem changed.
  for (const auto& [target, step] : Fitting(true)) Step::Put(*target, step->Before);
}

template <class Step>
void EditSteps<Step>::Redo() {
  for (const auto& [target, step] : Fitting(false)) Step::Put(*target, step->After);
}

bool EditTransformCommand::Matches(const EditPose& a, const EditPose& b) {
  constexpr TransformSyncPolicy Tolerance{0.001f, 0.1f, 0.001f};
  return !Tolerance.HasMoved(a, b);
}

bool EditTransformCommand::IsWorthRecording(std::span<const EditTransformStep> steps) {
  return std::ranges::any_of(steps, [](const auto& step) { return !Matches(step.Before, step.After); });
}

EditPose EditTransformStep::Home(const IEditTarget& target) {
  const auto* thing = target.node().Get<QueltNetworkTransform>();
  return thing && thing->IsDisplaced() ? thing->AuthoredPose() : target.Pose();
}

// A thing that play has moved since, as when it fell, can't be put back. Its pose is noted anew as it begins to fall,
// so a few centimetres don't count.
bool EditTransformStep::StandsAt(const IEditTarget& target, const EditPose& pose) {
  constexpr TransformSyncPolicy Fallen{0.05f, 5, 0.001f};
  const auto* thing = target.node().Get<QueltNetworkTransform>();
  // A thing recorded at a height of 1 m whose home is now at 0.97 m still fits; at 0.9 m it
  // doesn't.
  if (thing && (thing->IsDisplaced() || thing->FallsWhenFree())) return !Fallen.HasMoved(Home(target), pose);
  return EditTransformCommand::Matches(target.Pose(), pose);
}

void EditTransformStep::Put(IEditTarget& target, const EditPose& pose) {
  const EditPose home = Home(target), now = target.Pose();
  // Where play has taken the thing away from home, the change from home to the wanted pose is
  // worked into its present one, rather than setting it down at the wanted pose.
  target.MoveInPlay(home == now ? pose : now.WithChange(home, pose), pose);
}

// The members of the template are defined in this file, so a new kind of step needs its own line
// here, or other files that use it won't link.
template class EditSteps<EditTransformStep>;
template class EditSteps<EditStateStep>;

}  // namespace Quelt::Editing
