#include "app/worlds/escape/PanelRise.h"

#include "app/worlds/OwnZone.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"

void PanelRise::OnCreate() {
  for (const FurnishedSpace::Place& sign : WorldPlan::Places("crows look"))
    panels_.emplace_back(WorldPlan::Moved(WorldPlan::Piece("panel " + sign.what)));
  WorldPlan::AddAt(node(), "PaintedSun", WorldPlan::Place("zones", "panels rise")).Add<OwnZone>([this](OwnZone& zone) {
    zone.reach = 1.2f;
    zone.Entered.Listen(this, [] {
      if (!LevelManager::Instance->Game().panelsUp) LevelManager::Instance->Say("panels");
    });
  });
  LevelManager::Instance->Looks.Listen(this, &PanelRise::Follow);
}

void PanelRise::Follow(const EscapeState& game, bool atOnce) {
  constexpr float Rises = 1.5f, DelayBetweenPanels = 0.5f;  // seconds
  const std::vector<FurnishedSpace::Place> up = WorldPlan::Places("panels up");
  for (size_t i = 0; i < panels_.size(); ++i) {
    if (game.panelsUp)
      panels_[i]->GoTo(up[i].position, WorldPlan::Turn(up[i]), atOnce ? 0 : Rises,
                       static_cast<float>(i) * (Rises + DelayBetweenPanels));
    else
      panels_[i]->ResetObject();
  }
}
