/*
 * Keeps the keys with the view that was opened last, and gives the focus back when it closes.
 * OnEnable puts the view on a shared stack and remembers what was selected; in OnFrame only the
 * top of the stack places the focus and hears Escape. OnLateFrame notes whether the focus is
 * inside, which OnDisable needs to decide if it should go back.
 */
#include "app/interface/focus/QueltHoldsFocus.h"

#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/screen/QueltScreen.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::UI {

namespace {
PerRun<std::vector<QueltHoldsFocus*>> shown;

// And no key has opened it.
bool Writes(const Node* selected) {
  const auto* field = selected ? selected->Get<TextField>() : nullptr;
  return field && field->typing() && !Keyboard::WentDown(Key::Enter) && !Keyboard::WentDown(Key::PadEnter) &&
         !Keyboard::Control() && !Keyboard::Meta() && !Keyboard::Alt();
}

}  // namespace

QueltHoldsFocus* QueltHoldsFocus::Current() { return shown->empty() ? nullptr : shown->back(); }

int QueltHoldsFocus::Place() const {
  const auto found = std::ranges::find(*shown, this);
  return found == shown->end() ? -1 : static_cast<int>(found - shown->begin());
}

void QueltHoldsFocus::OnEnable() {
  shown->push_back(this);
  before_ = Ref<Node>(EventSystem::Selected());
  // Leads only if something was selected before. A view that may come by itself does not take the
  // focus from someone who is writing.
  leads_ = before_ && !(mayComeByItself && Writes(before_.Get()));
  last_ = nullptr;
  if (leads_) EventSystem::Current()->Select(nullptr);
  (*Changed)();
}

void QueltHoldsFocus::OnFrame() {
  if (Current() != this) return;
  if (QueltScreen::PointerPressedThisFrame()) leads_ = false;
  // While the node that was last selected in here is still shown, an empty selection is left
  // alone; once it has gone, a new place is sought.
  if (leads_ && !EventSystem::Selected() && !(last_ && last_->shown())) {
    Node* wanted = QueltTabKey::Usable(first.Get()) ? &first->node() : QueltTabKey::Next(nullptr, 1);
    if (wanted) QueltTabKey::Focus(*wanted);
  }
  if (!escape || !Keyboard::WentDown(Key::Escape)) return;
  // Taken before closing, so that the view below, which is then on top, does not hear the same
  // press.
  Keyboard::Take(Key::Escape);
  Action<> close = escape;  // it may end with what it does
  close();
}

void QueltHoldsFocus::OnLateFrame() {
  if (Node* selected = EventSystem::Selected()) {
    inside_ = selected->IsBelow(node());
    if (inside_) last_ = *selected;
  } else {
    inside_ = inside_ && leads_;  // a field has let go of the keys
  }
}

// What was opened from here, and has the focus already, keeps it.
void QueltHoldsFocus::OnDisable() {
  // Removed wherever it stands, since views need not close in the order they came.
  std::erase(shown.Get(), this);
  const Node* now = EventSystem::Selected();
  const bool taken = now && !now->IsBelow(node());
  if (std::exchange(inside_, false) && !taken && before_ && before_->shown() && EventSystem::Current())
    EventSystem::Current()->Select(before_.Get());
  (*Changed)();
}

}  // namespace Quelt::UI
