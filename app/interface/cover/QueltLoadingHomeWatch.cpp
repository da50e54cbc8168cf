/*
 * Keeps the button hidden, unclickable and out of the layout until Reach is first called in a run,
 * then shows it through the shared event reached; buttons enabled later read the same flag.
 */
#include "app/interface/cover/QueltLoadingHomeWatch.h"

#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

namespace {
PerRun<bool> reachable{false};
PerRun<Event<>> reached;
}  // namespace

void QueltLoadingHomeWatch::Reach() {
  if (!std::exchange(reachable.Get(), true)) (*reached)();
}

void QueltLoadingHomeWatch::OnCreate() {
  reached->Listen(this, &QueltLoadingHomeWatch::Refresh);
  if (auto* button = node().Get<Button>()) button->clicked.Listen(Action<>([] { (*Pressed)(); }));
}

void QueltLoadingHomeWatch::Refresh() {
  // The node itself stays active; its parts are switched instead.
  for (Node* child : node().children()) child->SetActive(reachable);
  for (const Own<Component>& component : node().components()) {
    if (auto* graphic = As<Graphic>(*component)) graphic->SetEnabled(reachable);
  }
  if (auto* control = node().Get<Control>()) control->SetInteractable(reachable);
  node().Need<LayoutSize>().SetIgnored(!reachable);
}

}  // namespace Quelt::UI
