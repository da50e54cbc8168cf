/*
 * Keeps one panel open per place by comparing, late in a frame, which panels are open now with
 * those open at the last look. A panel that is new since then stays, and Close shuts the others of
 * its place. Panels register through Add in a list that all instances share.
 */
#include "app/room/QueltOnePanel.h"

#include <map>

#include "app/interface/focus/EditMode.h"
#include "base/NamedList.h"
#include "base/PerRun.h"
#include "engine/input/Keyboard.h"

namespace {
PerRun<NamedList<QueltOnePanel::Panel>> panels;

// Closes what lies over the room. While somebody edits, it deselects.
void HearEscape() {
  if (EditMode::IsOn() || !Keyboard::WentDown(Key::Escape) || !QueltOnePanel::AnyOpen()) return;
  Keyboard::Take(Key::Escape);
  QueltOnePanel::Close(QueltOnePanel::Room);
}

}  // namespace

void QueltOnePanel::Add(Panel panel) { panels->Put(std::move(panel)); }

bool QueltOnePanel::AnyOpen(std::string_view place) {
  return std::ranges::any_of(*panels, [&](const Panel& panel) { return panel.place == place && panel.isOpen(); });
}

void QueltOnePanel::Close(std::string_view place, std::string_view keep) {
  // A copy, since close() runs foreign code that may add panels meanwhile.
  for (const Panel& panel : std::vector<Panel>(*panels)) {
    if (panel.place == place && panel.name != keep && panel.isOpen()) panel.close();
  }
}

// Of two panels that opened within a frame, the later in the list stays.
void QueltOnePanel::OnLateFrame() {
  HearEscape();
  std::map<std::string_view, const Panel*> newest;
  for (const Panel& panel : *panels) {
    if (panel.isOpen() && !open_.contains(panel.name)) newest[panel.place] = &panel;
  }
  if (!newest.empty()) {
    // Names are copied for the same reason: the pointers might not outlast a changed list.
    std::vector<std::pair<std::string, std::string>> stay;
    for (auto [place, panel] : newest) stay.emplace_back(place, panel->name);
    for (auto& [place, name] : stay) Close(place, name);
  }
  for (const Panel& panel : *panels) {
    if (!panel.isOpen())
      open_.erase(panel.name);
    else if (!open_.contains(panel.name))
      open_.insert(panel.name);
  }
}
