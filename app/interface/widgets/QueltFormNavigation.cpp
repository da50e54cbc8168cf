#include "app/interface/widgets/QueltFormNavigation.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltTagField.h"
#include "engine/input/Keyboard.h"

namespace Quelt::UI {

void QueltFormNavigation::OnEnable() {
  focusSoon_ = focusFirstField && !DeviceManager::IsHeadset();  // the fields themselves are not awake yet
}

void QueltFormNavigation::FocusFirstEmpty() {
  std::vector<TextField*> fields = node().AllBelow<TextField>(false);
  std::erase_if(fields, [](TextField* field) { return !QueltTabKey::Usable(field); });
  auto empty = std::find_if(fields.begin(), fields.end(), [](TextField* field) { return field->text().empty(); });
  if (!fields.empty()) QueltTabKey::Focus(empty == fields.end() ? *fields.front() : **empty);
}

void QueltFormNavigation::Submit() {
  if (!submitButton || !submitButton->Usable()) return;
  if (EventSystem::Current()) EventSystem::Current()->Select(nullptr);
  submitButton->Press();  // which is deaf for a moment after each press: nothing is sent twice
}

// Enter is for the form unless somebody took it, as buttons do, or the focus is elsewhere.
void QueltFormNavigation::OnFrame() {
  if (std::exchange(focusSoon_, false)) FocusFirstEmpty();
  if (!Keyboard::WentDown(Key::Enter) && !Keyboard::WentDown(Key::PadEnter)) return;
  Node* focus = EventSystem::Selected();
  if (!focus && QueltHoldsFocus::Current()) focus = &QueltHoldsFocus::Current()->node();
  if ((!focus || focus->IsBelow(node()) || node().IsBelow(*focus)) && !QueltTagField::ClaimsEnter()) Submit();
}

}  // namespace Quelt::UI
