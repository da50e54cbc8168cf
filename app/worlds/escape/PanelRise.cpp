/*
 * Raises the stone panels in turn once the shared state holds a time in `panelsUp`, and puts them
 * back when it is 0 again. Stepping into the zone only sends a deed; the panels move in Follow,
 * when the changed state arrives. Each panel also offers its face for reading.
 */
#include "app/worlds/escape/PanelRise.h"

#include "app/people/pointing/Readable.h"
#include "app/worlds/OwnZone.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"

namespace {

// The crow and the sign on a panel tell where that crow has to look.
class PanelFace final : public Component, public Readable {
 public:
  std::optional<Words> ToRead() const override {
    constexpr float HalfWidth = 0.48f, Height = 1.5f, Front = 0.06f, Lines = 4;
    // Corners are worked out from the panel's present place at each call, so they rise with it.
    const auto corner = [&](float x, float y) { return node().world().Point({x, y, Front}); };
    return Words{{corner(HalfWidth, 0), corner(HalfWidth, Height), corner(-HalfWidth, Height), corner(-HalfWidth, 0)},
                 Lines};
  }
};

}  // namespace

void PanelRise::OnCreate() {
  // This order decides which entry of "panels up" a panel gets in Follow, so both lists in the
  // plan have to agree.
  for (const FurnishedSpace::Place& sign : WorldPlan::Places("crows look")) {
    Node& panel = WorldPlan::Piece("panel " + sign.what);
    panel.Add<PanelFace>();
    panels_.emplace_back(WorldPlan::Moved(panel));
  }
  WorldPlan::AddAt(node(), "PaintedSun", WorldPlan::Place("zones", "panels rise")).Add<OwnZone>([this](OwnZone& zone) {
    zone.reach = 1.2f;
    zone.Entered.Listen(this, [] {
      // Once the panels are up, further steps on the sun send nothing.
      if (!LevelManager::Instance->Game().panelsUp) LevelManager::Instance->Say("panels");
    });
  });
  LevelManager::Instance->Looks.Listen(this, &PanelRise::Follow);
}

void PanelRise::Follow(const EscapeState& game, bool atOnce) {
  constexpr float Rises = 1.5f, DelayBetweenPanels = 0.5f;  // seconds
  const std::vector<FurnishedSpace::Place> up = WorldPlan::Places("panels up");
  // Each panel starts 1.5 + 0.5 = 2 s after the one before: four start at 0, 2, 4 and 6 s, and the
  // last stands at 7.5 s.
  for (size_t i = 0; i < panels_.size(); ++i) {
    if (game.panelsUp)
      panels_[i]->GoTo(up[i].position, WorldPlan::Turn(up[i]), atOnce ? 0 : Rises,
                       static_cast<float>(i) * (Rises + DelayBetweenPanels));
    else
      panels_[i]->ResetObject();
  }
}
