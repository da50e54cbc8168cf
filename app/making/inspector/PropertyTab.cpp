/*
 * Keeps a page of rows in step with the properties of one object. Fill reads them and runs the
 * stored fills; Change goes the other way, through a callback on to PacedChanges.
 */
#include "app/making/inspector/PropertyTab.h"

#include "app/making/inspector/PacedChanges.h"

namespace Quelt::Creator {

void PropertyTab::Build(Node& page, RuntimeMadeObject& object) {
  object_ = object;
  page_ = page;
  fills_.clear();
  props_ = Props::Read(PacedChanges::PropertiesOf(object));
  AddRows();
  Fill();
}

// What others change is shown too, but never under the hand that changes it here.
void PropertyTab::Fill() {
  if (!object_ || !page_) return;
  if (!PacedChanges::Waits(*object_)) props_ = Props::Read(object_->CurrentProps());
  filling_ = true;
  for (const auto& fill : fills_) fill();
  filling_ = false;
}

void PropertyTab::Change(const std::function<void(Props&)>& change, bool paced) {
  if (!object_) return;
  // Read afresh, so that changing one field does not send back old values of the others.
  props_ = Props::Read(PacedChanges::PropertiesOf(*object_));
  change(props_);
  props_.page = std::max(props_.page, 1);
  PacedChanges::Send(*object_, props_.Write(), paced);
}

void PropertyTab::Only(Node& row, std::function<bool()> shown) {
  OnFill([&row, shown = std::move(shown)] { row.SetActive(shown()); });
}

}  // namespace Quelt::Creator
