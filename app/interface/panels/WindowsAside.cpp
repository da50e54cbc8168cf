/*
 * Hides the windows that are shown when it is made, and brings them back when it is destroyed. The
 * constructor notes each guard it has switched off, and the destructor goes through just those.
 */
#include "app/interface/panels/WindowsAside.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/CreatorModal.h"
#include "engine/interface/canvas/EventSystem.h"

namespace Quelt::Creator {

namespace {
void Show(CreatorModalGuard& guard, bool on) {
  guard.node().Get<Canvas>()->SetEnabled(on);
  if (auto* focus = guard.node().Get<UI::QueltHoldsFocus>()) focus->SetEnabled(on);
}
}  // namespace

WindowsAside::WindowsAside() {
  (*ScreenTurns::Aside)(true);
  if (EventSystem::Current()) EventSystem::Current()->Select(nullptr);  // nobody types into what they don't see
  const auto sorted = Canvas::Sorted();
  // Goes through a copy, since switching a canvas off may change the sorted list.
  for (const Canvas* canvas : std::vector<Canvas*>(sorted.begin(), sorted.end())) {
    auto* guard = canvas->node().Get<CreatorModalGuard>();
    if (!guard || !guard->modal || !guard->modal->IsShown()) continue;
    away_.emplace_back(*guard);
    Show(*guard, false);
    guard->SetEnabled(false);  // lets go of the pointer and the player
  }
}

WindowsAside::~WindowsAside() {
  (*ScreenTurns::Aside)(false);
  for (const Ref<CreatorModalGuard>& guard : away_) {
    if (!guard) continue;
    // A window closed meanwhile keeps its canvas off, but its guard is switched on again all the
    // same.
    if (guard->modal && guard->modal->IsShown()) Show(*guard, true);
    guard->SetEnabled(true);
  }
}

}  // namespace Quelt::Creator
