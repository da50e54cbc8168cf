#pragma once
#include <functional>

#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/EditHistory.h"
#include "app/making/editing/handles/EditTool.h"
#include "app/making/editing/together/EditAuthority.h"

namespace Quelt::Editing {

// The state of editing: whether somebody edits, what is selected, and with which tool they change it.
class EditSession final : public Object {
 public:
  using Selected = std::vector<Ref<IEditTarget>>;  // in the order in which they were selected; the last one leads
  EditSession(EditAuthority& authority, EditHistory& history) : authority_(authority), history_(history) {}

  // ---- editing at all
  bool IsEditing() const { return isEditing_; }
  void SetEditing(bool isEditing);
  bool CanEdit() const { return canEdit_; }  // here, in this space
  void SetCanEdit(bool can);
  bool IsHeldForPicking() const { return heldForPicking_; }  // another tool picks things; nothing is selected then
  void HoldForPicking(bool held);

  // ---- what is selected. `now` is the time by which the authority ticks.
  IEditTarget* Selection() const { return selections_.empty() ? nullptr : selections_.back().Get(); }
  const Selected& Selections() const { return selections_; }
  size_t SelectionCount() const { return selections_.size(); }
  bool HasMultipleSelected() const { return selections_.size() > 1; }
  bool CanWriteSelection() const { return authority_->CanWrite(); }
  bool IsSelected(const IEditTarget& target) const;
  void Select(IEditTarget* target, double now);  // this alone, or nothing
  void Deselect() { Select(nullptr, 0); }
  void ToggleSelect(IEditTarget* target, double now);

  // ---- how it is changed
  EditTool Tool() const { return tool_; }
  void SetTool(EditTool tool);
  EditSpace Space() const { return space_; }
  void SetSpace(EditSpace space);
  void ToggleSpace() { SetSpace(EditSpacePolicy::Toggle(space_)); }
  bool IsPivotFreeMove() const { return pivotFreeMove_; }
  void SetPivotFreeMove(bool on);
  // Makes the leading one as `next` says, and all others in what that changes, as far as they are ours. One thing to
  // undo.
  void EditAll(const EditObjectState& next, bool includeName = false);
  // The same, where each keeps what it has but for what `change` sets.
  void EditEach(const std::function<void(EditObjectState&)>& change);
  void Record(Own<IEditCommand> command) {  // for undo; none is nothing
    if (command) history_->Push(std::move(command));
  }
  EditStateBlocks SharedBlocks() const;  // in which all are alike

  void Focus() { FocusRequested(selections_); }
  void RaiseTappedNothing(const Ray& ray) { TappedNothing(ray); }

  Event<bool> EditingChanged, CanEditChanged, PivotFreeMoveChanged, PickHoldChanged;
  Event<IEditTarget*> SelectionChanged;  // the leading one, or none
  Event<const Selected&> SelectionsChanged, FocusRequested;
  Event<EditTool> ToolChanged;
  Event<EditSpace> SpaceChanged;
  Event<const char*, const UI::QueltLoc::Arguments&> Announced;  // the key of a warning
  Event<const Ray&> TappedNothing;

 private:
  using Wanted = std::function<EditObjectState(const IEditTarget&)>;
  void Edit(const Wanted& wanted);
  bool MaySelect(const IEditTarget& target) const;
  void Announce();
  void HearDespawned();
  Own<EditAuthority> authority_;
  Own<EditHistory> history_;
  Selected selections_;
  EditTool tool_ = EditTool::Select;
  EditSpace space_ = EditSpace::Local;
  bool isEditing_ = false, canEdit_ = true, pivotFreeMove_ = false, heldForPicking_ = false;
};

}  // namespace Quelt::Editing
