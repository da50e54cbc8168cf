#pragma once
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Visitor.h"

// Somebody in a room opens the editor of scripts on a new page with these blocks.
[[nodiscard]] inline bool EditScript(Visitor& who, const std::string& name, Blocks roots) {
  if (!who.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); })) return false;
  UnifiedPageDocument page;
  page.PageId = page.PageName = name;
  page.Roots = std::move(roots);
  PageManager::Instance->Take(page);
  CommandsManager::Toggle();
  PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage(name));
  who.Run(0.5);
  return true;
}
