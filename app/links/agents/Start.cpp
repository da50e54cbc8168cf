/*
 * Hooks the agent links into the program's start: a settings window for agent keys is added before
 * the first scene, the link and then its chip boot after it.
 */
#include "app/links/agents/QueltMcpChip.h"
#include "app/links/agents/QueltMcpKeysPanel.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/scene/Program.h"

using namespace Quelt::Mcp;

void StartLinksAgents(Start& start) {
  start.BeforeFirstScene([] {
    Quelt::UI::QueltSettingsPanel::AddWindow({"AgentKeys", "key", "mcp.keys.open", Action<>(&QueltMcpKeysPanel::Open)});
  });
  start.AfterFirstScene([] {
    QueltMcpLink::Boot();
    QueltMcpChip::Boot();
  });
}
