/*
 * Keeps the switch and the glass of the laser demonstration alike for the room. Toggle() sends the
 * wanted state as a request, ActivateLaser() writes it, and Follow() hands the shared state to
 * beam, blocks and prompt. The refractive indices are drawn in OnFrame, which rests once they are
 * there and is woken when they are gone.
 */
#include "app/worlds/museum/LaserActivator.h"

#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/LaserBeam.h"
#include "app/worlds/museum/RefractiveSurface.h"
#include "base/Random.h"

using namespace Quelt::Interactables;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

constexpr const char *SwitchRequest = "world.laser", *SaysOn = "on", *SaysOff = "off";

}  // namespace

void LaserActivator::OnCreate() {
  // Must exist before AddBlocks(), which fills its list of blocks.
  laser_ = node().Add<LaserBeam>([](LaserBeam& beam) { beam.SetEnabled(false); });
  AddBlocks();
  node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.mode = QueltInteractable::Mode::Both;
    use.height = 0.32f;
    use.available = {this, [this](bool& may) {
                       const std::optional<Vector3> feet = MyFeet();
                       may = may && feet && Distance(*feet, node().position()) < SwitchReach;
                     }};
    use.Interacted.Listen(this, &LaserActivator::Toggle);
  });
  Net::OnRequest(SwitchRequest, this, &LaserActivator::ActivateLaser, &Net::Anybody);
  game_.Changed().Listen(this, &LaserActivator::Follow);
  Follow();
}

// In the measures of the plan.
void LaserActivator::AddBlocks() {
  const auto add = [this](const char* name, BlockForm form, float middle, float turned) {
    // The order of the calls below links each block to its entry in indices; LaserState::Bound()
    // keeps three of these at most.
    laser_->blocks.emplace_back(WorldPlan::Piece(name).Add<RefractiveSurface>([&](RefractiveSurface& made) {
      made.form = std::make_shared<BlockForm>(std::move(form));
      made.middle = Up * middle;
      made.turned = turned;
    }));
  };
  constexpr float High = 0.12f, Base = 0.022f, Middle = Base + High / 2;
  add("glass block", BlockForm::Box({{-0.13f, -0.065f, -0.07f}, {0.13f, 0.065f, 0.07f}}), 0.083f, 0);
  add("half disc", BlockForm::HalfDisc(0.13f, High), Middle, 180);
  // The corners lie around their own centre: -0.052, -0.052 and 0.104 add up to 0.
  add("prism", BlockForm::Upright({{-0.09f, -0.052f}, {0.09f, -0.052f}, {0, 0.104f}}, High), Middle, 180);
}

// Names the wanted state instead of asking for a change, so two people who press at once both ask
// for "on" and don't undo each other.
void LaserActivator::Toggle() { Net::Request<std::string>(SwitchRequest, isActive() ? SaysOff : SaysOn); }

void LaserActivator::ActivateLaser(RoomPlayer*, const std::string& on) {
  game_.Change([&](LaserState& laser) { laser.on = on == SaysOn; });
}

// Once for the room, so that everybody measures the same angles.
void LaserActivator::OnFrame() {
  if (!game_->indices.empty()) return Rest();
  constexpr auto& choice = RefractiveSurface::possibleIndexes;
  game_.Change([this](LaserState& laser) {
    for (size_t i = 0; i < laser_->blocks.size(); ++i)
      laser.indices.push_back(choice[static_cast<size_t>(Random::Shared().Below(choice.size()))]);
  });
}

void LaserActivator::Follow() {
  if (game_->indices.empty()) Wake();
  // Before the draw there are no indices, and the blocks keep what they have.
  for (size_t i = 0; i < std::min(game_->indices.size(), laser_->blocks.size()); ++i)
    laser_->blocks[i]->SetIndex(game_->indices[i]);
  laser_->SetEnabled(game_->on);
  node().Get<QueltInteractable>()->SetPrompt(game_->on ? "museum.laser.off" : "museum.laser.on", "flare");
}
