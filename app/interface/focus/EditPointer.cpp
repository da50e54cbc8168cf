/*
 * Decides whether the mouse and the keys belong to the interface or to the world. Chrome and
 * Scrolls share one hit test and differ in what they accept as a match, while the typing check
 * looks at the selected field. The pointer policy keeps no state: it gets the present mode and the
 * input, and returns the next mode.
 */
#include "app/interface/focus/EditPointer.h"

#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/controls/TypedKeys.h"
#include "engine/scene/Screen.h"

namespace Quelt::Editing {

bool EditPointerOverUi::Chrome(Vector2 point) { return Any(point, false); }
bool EditPointerOverUi::Scrolls(Vector2 point) { return Any(point, true); }

bool EditPointerOverUi::ShowsWorld(Vector3 point) {
  const Vector2 screen = Screen::Size();
  return point.z > 0 && point.x > 0 && point.x < screen.x && point.y > 0 && point.y < screen.y &&
         !Chrome({point.x, point.y});
}

bool EditPointerOverUi::Any(Vector2 point, bool wantsScroll) {
  if (!EventSystem::Current()) return false;
  std::vector<Hit> hits;
  Hits::All(point, hits);
  return std::ranges::any_of(hits, [&](const Hit& hit) {
    Node& node = *hit.node;
    // For the wheel a plain panel does not count, only something that scrolls.
    if (wantsScroll) return node.Above<ScrollHandler>() != nullptr;
    if (!hit.tester) return true;  // it has just gone
    return node.Above<Control>() || node.Above<EditUiBlocker>() || Surface(node);
  });
}

bool EditPointerOverUi::Surface(Node& hit) {
  auto* graphic = hit.Get<Graphic>();
  Canvas* canvas = Canvas::Of(hit);
  if (!graphic || !graphic->pointerTarget || !canvas || canvas->Root().kind() == Canvas::Kind::World) return false;
  // A group faded to 0.05 or less is no surface any more. In Any, a control or blocker above the
  // hit still counts.
  return Group::Of(hit).alpha > 0.05f;
}

namespace {

TextField* Typing() {
  Node* selected = EventSystem::Selected();
  auto* field = selected ? selected->Get<TextField>() : nullptr;
  return field && field->interactable() ? field : nullptr;
}

}  // namespace

bool EditTypingFocus::Active() { return Typing() || TypedKeys::Now(); }

void EditTypingFocus::Release() {
  // A selected button or the like stays selected; only a text field is let go.
  if (Typing()) EventSystem::Current()->Select(nullptr);
}

bool PointerModePolicy::Next(bool isFree, const PointerModeInput& input) {
  // The toggle goes before Escape, and typing mutes both. While editing or holding, the toggle
  // gives a free pointer whatever the mode was; otherwise it flips the mode.
  if (!input.IsTyping && input.TogglePressed) return input.Claimed() || !isFree;
  if (!input.IsTyping && input.EscapePressed) return true;
  if (isFree && input.WorldPressed) return input.Claimed();
  return isFree;
}

}  // namespace Quelt::Editing
