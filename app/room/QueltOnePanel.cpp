#include "app/room/QueltOnePanel.h"

#include "base/NamedList.h"
#include "base/PerRun.h"

namespace {
PerRun<NamedList<QueltOnePanel::Panel>> panels;
}

void QueltOnePanel::Add(Panel panel) { panels->Put(std::move(panel)); }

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
