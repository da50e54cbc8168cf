#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::UI {

// A row of tabs that switches between panels. Each panel has its own row, in which its own tab is marked.
class QueltPanelTabs final : public Component {
 public:
  struct Entry {
    Ref<Button> tab;
    Ref<Node> panel;
  };
  std::vector<Entry> entries;
  Ref<Node> owner;                                          // the panel with this row
  static inline PerRun<std::vector<QueltPanelTabs*>> Live;  // those that are enabled

  static inline PerRun<Event<Node&>> ChosenAgain;  // the tab of the panel that is open already

  void Choose(Node* panel);
  Node* PanelFor(const Node* thing) const;  // the panel that it is, lies in, or holds
  bool Holds(const Node* thing) const { return PanelFor(thing); }

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Mark();
};

}  // namespace Quelt::UI
