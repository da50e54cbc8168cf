/*
 * Holds what somebody is editing and with which tool, and carries changes to the selected things.
 * The setters store a new value before they raise its event and stay silent when it is the same,
 * so listeners read the new state and may set it again without going round in circles. Authority
 * is watched for the leading thing alone; Edit checks each thing for itself and puts all that it
 * changed into the history as one entry.
 */
#include "app/making/editing/EditSession.h"

#include "app/interface/focus/EditPointer.h"

namespace Quelt::Editing {

void EditSession::SetEditing(bool isEditing) {
  isEditing = isEditing && canEdit_;
  // This has to come while the things are still selected, since Edit reaches them through the
  // selection.
  if (isEditing_ && !isEditing) EditTypingFocus::Release();  // what stands in a field is the last change
  if (std::exchange(isEditing_, isEditing) == isEditing) return;
  if (!isEditing) {
    Deselect();
    SetTool(EditTool::Select);
    SetPivotFreeMove(false);
  }
  EditingChanged(isEditing);
}

void EditSession::SetCanEdit(bool can) {
  if (std::exchange(canEdit_, can) == can) return;
  if (!can) SetEditing(false);
  CanEditChanged(can);
}

void EditSession::HoldForPicking(bool held) {
  if (held == heldForPicking_) return;
  if (held) Deselect();
  heldForPicking_ = held;
  PickHoldChanged(held);
}

void EditSession::SetTool(EditTool tool) {
  if (std::exchange(tool_, tool) != tool) ToolChanged(tool);
}

void EditSession::SetSpace(EditSpace space) {
  if (std::exchange(space_, space) != space) SpaceChanged(space);
}

void EditSession::SetPivotFreeMove(bool on) {
  if (std::exchange(pivotFreeMove_, on) != on) PivotFreeMoveChanged(on);
}

// ---- what is selected

bool EditSession::MaySelect(const IEditTarget& target) const {
  return isEditing_ && !heldForPicking_ && target.IsAlive() && target.IsEditable();
}

bool EditSession::IsSelected(const IEditTarget& target) const {
  return std::ranges::any_of(selections_, [&](const auto& one) { return one == &target; });
}

void EditSession::Announce() {
  SelectionChanged(Selection());
  SelectionsChanged(selections_);
}

void EditSession::Select(IEditTarget* target, double now) {
  if (target && !MaySelect(*target)) return;
  if (target && selections_.size() == 1 && Selection() == target) {
    if (authority_->State() != EditAuthorityState::Refused && authority_->State() != EditAuthorityState::Lost) return;
    authority_->Watch(nullptr, now);  // whoever had it may have let go: it is asked for anew
    return authority_->Watch(target, now);
  }
  // Listening stops for all of them before the new one is added, so a thing picked out of several
  // isn't listened to twice.
  for (const Ref<IEditTarget>& one : selections_) {
    if (one) one->Despawned.Stop(this);
  }
  selections_.clear();
  if (target) {
    selections_.emplace_back(target);
    target->Despawned.Listen(this, &EditSession::HearDespawned);
  }
  authority_->Watch(target, now);
  Announce();
}

void EditSession::ToggleSelect(IEditTarget* target, double now) {
  if (!target || !MaySelect(*target)) return;
  const IEditTarget* before = Selection();
  if (std::erase_if(selections_, [&](const auto& one) { return one == target; })) {
    target->Despawned.Stop(this);
  } else {
    selections_.emplace_back(target);
    target->Despawned.Listen(this, &EditSession::HearDespawned);
  }
  // Authority turns to another thing only if the leading one has changed; adding or removing
  // others leaves it alone.
  if (Selection() != before) {
    authority_->Watch(Selection(), now);
    SelectionChanged(Selection());
  }
  SelectionsChanged(selections_);
}

void EditSession::HearDespawned() {
  // It isn't told which thing went, so it looks through all. If several are gone, the first call
  // removes them together and later ones announce nothing.
  if (!std::erase_if(selections_, [](const auto& one) { return !IEditTarget::Lives(one); })) return;
  authority_->Follow(Selection());
  Announce();
}

// ---- changing all of it

void EditSession::EditAll(const EditObjectState& next, bool includeName) {
  const IEditTarget* leading = Selection();
  if (!leading || !leading->IsAlive()) return;
  // Worked out before anything is written, because the leading thing itself changes on the way.
  // The others get at most the changed blocks, and so keep what sets them apart elsewhere.
  const EditStateBlocks changed = MultiEditPolicy::Changed(leading->State(), next);
  if (changed == EditStateBlocks::None) return;
  Edit([&](const IEditTarget& target) {
    return MultiEditPolicy::Apply(target.State(), next,
                                  &target == leading ? changed : MultiEditPolicy::Fannable(changed, includeName));
  });
}

void EditSession::EditEach(const std::function<void(EditObjectState&)>& change) {
  Edit([&](const IEditTarget& target) {
    EditObjectState state = target.State();
    change(state);
    return state;
  });
}

void EditSession::Edit(const Wanted& wanted) {
  std::vector<EditStateStep> steps;
  int skipped = 0;
  // A copy, so that the loop holds even if applying a state changes the selection.
  const Selected all = selections_;
  for (const Ref<IEditTarget>& target : all) {
    if (!IEditTarget::Lives(target)) continue;
    if (!target->CanWrite()) {
      ++skipped;
      continue;
    }
    const EditObjectState before = target->State(), after = wanted(*target);
    if (after == before) continue;
    target->ApplyState(after);
    // The new state is read back from the thing, since undo later compares exactly that with what
    // it finds.
    steps.push_back({target, before, target->State()});
  }
  if (!steps.empty()) history_->Push(Make<EditStateCommand>(std::move(steps)));
  if (!skipped) return;
  const int count = static_cast<int>(all.size());
  // With five living things selected and two not writable this gives 3 of 5, even if the three
  // already had the wanted state.
  Announced(EditLocalizationKeys::PartlyApplied, {count - skipped, count});
}

EditStateBlocks EditSession::SharedBlocks() const {
  const EditObjectState* first = nullptr;
  EditStateBlocks shared = EditStateBlocks::None;
  for (const Ref<IEditTarget>& target : selections_) {
    if (!IEditTarget::Lives(target)) continue;
    if (!first) {
      first = &target->State();
      shared = EditStateBlocks::All;
    } else {
      // Comparing with the first living thing is enough: blocks that equal its own equal each
      // other. One thing alone shares all blocks, and an empty selection gives None.
      shared = shared & ~MultiEditPolicy::Changed(*first, target->State());
    }
  }
  return shared;
}

}  // namespace Quelt::Editing
