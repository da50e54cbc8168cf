/*
 * Lists the titles of the kept targets in a dropdown and turns a picked row back into its target,
 * which it remembers and passes to onSelectTarget.
 */
#include "app/older/training/ScrollField.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/older/training/TargetsCreator.h"

ScrollField& ScrollField::Build(Node& parent) {
  DropDown& list = Quelt::Creator::CreatorUI::Dropdown(parent, {}, -1, {});
  return list.node().Add<ScrollField>([&](ScrollField& field) {
    field.list_ = list;
    list.changed.Listen(&field, &ScrollField::Pick);
    field.loadAllTargets();
  });
}

void ScrollField::loadAllTargets() {
  const TargetsCreator* store = TargetsCreator::Instance.Get();
  targets_ = store ? store->getListOfObjects() : std::vector<Target>();
  std::vector<std::string> titles;
  // Row and index in targets_ have to match, as Pick relies on it.
  for (const Target& target : targets_) titles.push_back(target.title);
  list_->SetOptions(titles);
  resetSelected();
}

void ScrollField::Pick(int row) {
  // A copy, because a listener that reloads the list would replace targets_ while the target is in
  // use.
  if (row >= 0 && static_cast<size_t>(row) < targets_.size()) setSelected(Target(targets_[static_cast<size_t>(row)]));
}

void ScrollField::setSelected(const Target& target) {
  selectedTarget_ = target;
  onSelectTarget(target);
}

void ScrollField::setSelectedText(std::string_view text) {
  selectedTarget_.reset();
  list_->ShowNone(text);
}
