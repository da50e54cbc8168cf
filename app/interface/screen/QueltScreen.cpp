/*
 * Answers questions about the screen and the main pointer from one place, so that callers needn't
 * know the device. Each query asks the registered surface first and falls back to the device,
 * where a finger goes before the mouse. Boxes are compared with the pointer through the view of
 * their canvas. QueltCanvases fills lists that the caller owns, so their storage can be used
 * again.
 */
#include "app/interface/screen/QueltScreen.h"

#include <algorithm>

#include "base/Only.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {
Only<Component> surface;
}

IQueltScreenSurface* QueltScreen::Surface() {
  // Null without a component, and the queries then use the device. The surface is looked up anew
  // at each query, so callers shouldn't keep the pointer.
  return surface.Get() ? As<IQueltScreenSurface>(*surface.Get()) : nullptr;
}
void QueltScreen::SetSurface(Component* component) { surface = component; }

int QueltScreen::Width() {
  auto* own = Surface();
  return own ? own->Width() : static_cast<int>(Screen::Size().x);
}
int QueltScreen::Height() {
  auto* own = Surface();
  return own ? own->Height() : static_cast<int>(Screen::Size().y);
}
bool QueltScreen::HasHoverPointer() {
  auto* own = Surface();
  // A touching finger ends hovering even if a mouse is connected.
  return own ? own->HasPointer() : Mouse::Current() && Fingers::All().empty();
}
Vector2 QueltScreen::PointerPosition() {
  if (auto* own = Surface()) return own->PointerPosition();
  if (const auto* finger = Fingers::Primary()) return finger->position;
  // Without any pointer the position lies just outside the lower left corner, so it isn't taken
  // for a point on the screen.
  return Mouse::Current() ? Mouse::Current()->position() : Vector2{-1, -1};
}
bool QueltScreen::PointerHeld() {
  if (auto* own = Surface()) return own->PointerHeld();
  // In the frame in which a finger ends, it is still listed but no longer held;
  // PointerReleasedThisFrame is true in that same frame.
  if (const auto* finger = Fingers::Primary()) return !finger->ended;
  return Mouse::Current() && Mouse::Current()->Held();
}
bool QueltScreen::PointerPressedThisFrame() {
  if (auto* own = Surface()) return own->PointerPressedThisFrame();
  if (const auto* finger = Fingers::Primary()) return finger->began;
  return Mouse::Current() && Mouse::Current()->WentDown();
}
bool QueltScreen::PointerReleasedThisFrame() {
  if (auto* own = Surface()) return own->PointerReleasedThisFrame();
  if (const auto* finger = Fingers::Primary()) return finger->ended;
  return Mouse::Current() && Mouse::Current()->WentUp();
}

const View* QueltScreen::CameraFor(const Box* box) {
  Canvas* canvas = box ? Canvas::Of(box->node()) : nullptr;
  return canvas ? canvas->view() : nullptr;
}

std::array<Vector3, 4> QueltScreen::ScreenCorners(const Box& box) {
  std::array<Vector3, 4> corners = box.Corners();
  // Without a view the corners are returned as they are: a canvas over the screen already has them
  // in pixels.
  if (const View* view = CameraFor(&box)) {
    for (Vector3& corner : corners) {
      corner = view->ToScreen(corner);
      corner.z = 0;
    }
  }
  return corners;
}

bool QueltScreen::PointerOver(const Box* box) { return box && box->Contains(PointerPosition(), CameraFor(box)); }

std::vector<Canvas*>& QueltCanvases::All(std::vector<Canvas*>& into) {
  auto all = Canvas::All();
  into.assign(all.begin(), all.end());
  return into;
}

std::vector<Canvas*>& QueltCanvases::Roots(std::vector<Canvas*>& into) {
  into.clear();
  for (Canvas* canvas : Canvas::All()) {
    Canvas* root = &canvas->Root();
    // Nested canvases share a root, which is entered once, where it is first met. The search is
    // linear, so the cost grows with canvases times roots.
    if (std::find(into.begin(), into.end(), root) == into.end()) into.push_back(root);
  }
  return into;
}

}  // namespace Quelt::UI
