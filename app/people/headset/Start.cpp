#include "app/people/headset/QueltLocalRig.h"
#include "app/people/headset/QueltRigSync.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/scene/Program.h"

namespace {

// Hands the body to the headset once everything on it has begun.
class TakesHeadset final : public Component {
 public:
  void OnStart() override {
    if (auto* player = node().Get<PlayerNetworkSetup>()) QueltLocalRig::AttachIfHeadset(*player);
  }
};

void ExtendPlayers() {
  Templates::Extend("PC/Player", [](Node& player) {
    player.Add<QueltRigSync>();
    player.Add<TakesHeadset>();
  });
}

}  // namespace

void StartPeopleHeadset(Start& start) {
  start.Loaded(ExtendPlayers);
  start.BeforeFirstScene([] { QueltInput::PrimaryUses = [] { return QueltInteractable::Showing() > 0; }; });
  start.AfterFirstScene(QueltXRSession::Boot);
}
