/*
 * Shows the panel of the tab that is pressed and hides those of the others, while a press on the
 * tab of a panel that is already shown raises ChosenAgain instead.
 */
#include "app/home/lists/QueltPanelTabs.h"

#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

void QueltPanelTabs::OnEnable() {
  if (std::find(Live->begin(), Live->end(), this) == Live->end()) Live->push_back(this);
  for (const Entry& entry : entries) {
    if (!entry.tab) continue;
    // Clears the tab first, so that a row that is enabled again doesn't choose twice for one
    // press.
    entry.tab->clicked.Clear();
    entry.tab->clicked.Listen({this, [this, panel = entry.panel] { Choose(panel.Get()); }});
  }
  Mark();
}

void QueltPanelTabs::OnDisable() { std::erase(Live.Get(), this); }

void QueltPanelTabs::Mark() {
  for (const Entry& entry : entries) {
    if (!entry.tab) continue;
    const bool chosen = owner && entry.panel == owner;
    if (auto* skin = entry.tab->node().Get<QueltButtonSkin>()) {
      skin->variant = ButtonVariant::Ghost;
      skin->SetSelected(chosen);
      skin->Restyle();
    } else if (auto* button = dynamic_cast<QueltButton*>(entry.tab.Get())) {
      button->SetVariant(ButtonVariant::Ghost);
      button->SetSelected(chosen);
    }
  }
}

void QueltPanelTabs::Choose(Node* panel) {
  if (!panel) return;
  if (panel->shown()) return (*ChosenAgain)(*panel);
  // Goes over a copy, since switching panels can run code that changes `entries`. The others are
  // closed before the chosen one opens.
  for (const Entry& entry : std::vector<Entry>(entries)) {
    if (entry.panel && entry.panel.Get() != panel) entry.panel->SetActive(false);
  }
  for (const Entry& entry : std::vector<Entry>(entries)) {
    if (entry.panel.Get() == panel) panel->SetActive(true);
  }
}

Node* QueltPanelTabs::PanelFor(const Node* thing) const {
  for (const Entry& entry : entries) {
    // Looks both ways: a thing within a panel finds it, and so does a node that contains it. The
    // first entry that fits wins.
    if (thing && entry.panel && (thing->IsBelow(*entry.panel) || entry.panel->IsBelow(*thing)))
      return entry.panel.Get();
  }
  return nullptr;
}

}  // namespace Quelt::UI
