#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

class QueltSpaceManager;
class TPSLoader;

// The panels of the home screen. They are made asleep, so that they wake with all their parts.
TPSLoader& BuildSpacesPanel(Node& root);
QueltSpaceManager& BuildWorldsPanel(Node& root);
// A few ready-made spaces for who has none of their own.
void BuildShelf(TPSLoader& spaces, QueltSpaceManager& worlds);

// A panel that somebody else adds to the home screen, with a tab of its own.
struct HomePanel {
  std::string_view tabKey;
  Node& (*build)(Node& menus);  // asleep, and with a group
};
inline PerRun<std::vector<HomePanel>> MoreHomePanels;
// The home screen stands there, still asleep: others add their buttons to its panels and its top bar.
inline PerRun<Event<Node&, Node&>> HomeBuilt;
