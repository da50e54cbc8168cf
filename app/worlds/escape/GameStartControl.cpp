/*
 * Puts an interactable before the curtain door whose use only sends the deed "start" through
 * LevelManager, so that the level changes for everybody or for nobody.
 */
#include "app/worlds/escape/GameStartControl.h"

#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"

void GameStartControl::OnCreate() {
  Node& menu = WorldPlan::AddAt(node(), "Menu", WorldPlan::Place("zones", "start menu"));
  menu.Add<QueltInteractable>([this](QueltInteractable& use) {
    use.SetPrompt("escape.start", "play_arrow");
    use.target = use.anchor = WorldPlan::Piece("curtain door");
    use.height = 1.5f;
    use.distance = 8.4f;  // whoever comes in sees at once what there is to do
    use.highlight = false;
    // The handler only narrows `may`, and the prompt goes away by itself once level 1 has begun.
    use.available = {this, [](bool& may) { may = may && LevelManager::Instance->GetCurrentLevel() < Levels::level1; }};
    use.Interacted.Listen(this, [] { LevelManager::Instance->Say("start"); });
  });
}
