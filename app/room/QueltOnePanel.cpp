#include "app/room/QueltOnePanel.h"

#include "base/PerRun.h"

namespace {
PerRun<std::vector<QueltOnePanel::Panel>> panels;
}

void QueltOnePanel::Add(Panel panel) {
  auto same = std::ranges::find(*panels, panel.name, &Panel::name);
  same == panels->end() ? panels->push_back(std::move(panel)) : void(*same = std::move(panel));
}

bool QueltOnePanel::AnyOpen() {
  return std::ranges::any_of(*panels, [](const Panel& panel) { return panel.isOpen(); });
}

// Of two that opened within a frame the later in the list stays.
void QueltOnePanel::OnLateFrame() {
  const std::string* newest = nullptr;
  std::vector<std::string> open;
  for (const Panel& panel : *panels) {
    if (!panel.isOpen()) continue;
    open.push_back(panel.name);
    if (std::ranges::find(open_, panel.name) == open_.end()) newest = &panel.name;
  }
  if (newest && open.size() > 1) {
    const std::string stays = *newest;
    for (const Panel& panel : std::vector<Panel>(*panels)) {
      if (panel.name != stays && panel.isOpen()) panel.close();
    }
    open = {stays};
  }
  open_ = std::move(open);
}
