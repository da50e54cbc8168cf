/*
 * Attaches the minimap and the block tips to a workspace when CommandsManager::Built reports one,
 * after loading.
 */
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/overview/BlockTips.h"
#include "app/blocks/workspace/overview/WorkspaceMinimap.h"
#include "engine/scene/Program.h"

void StartBlocksWorkspaceOverview(Start& start) {
  start.Loaded([] {
    CommandsManager::Built->Listen(&WorkspaceMinimap::AttachTo);
    CommandsManager::Built->Listen(&BlockTips::AttachTo);
  });
}
