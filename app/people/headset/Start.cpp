#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "app/people/headset/QueltAvatarRig.h"
#include "app/people/headset/QueltLocalRig.h"
#include "app/people/headset/QueltRigSync.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/scene/Application.h"
#include "engine/scene/Program.h"

namespace {

// Hands the body to the headset once everything on it has begun, and each avatar to the one who wears it.
class TakesHeadset final : public Component, public SpawnHandler {
 public:
  void OnCreate() override { node().Get<PlayerNetworkSetup>()->onPlayerLoaded.Listen(this, &TakesHeadset::Dressed); }
  // An avatar that was loaded before is worn at once, when nobody knows yet that this is somebody with a headset.
  void OnSpawned(NetView&) override {
    if (node().Get<PlayerNetworkSetup>()->model()) Attach();
  }
  void OnStart() override { QueltLocalRig::AttachIfHeadset(*node().Get<PlayerNetworkSetup>()); }

 private:
  void Dressed(Node&) { Attach(); }
  void Attach() {
    auto* player = node().Get<PlayerNetworkSetup>();
    QueltAvatarRig::Attach(*player, *player->model());
  }
};

void ExtendPlayers() {
  Templates::Extend("PC/Player", [](Node& player) {
    player.Add<QueltRigSync>();
    player.Add<TakesHeadset>();
  });
}

// A ray or a finger slips easily onto the sign. In a class, the trainer would have to start that headset again, and on
// a phone one would have to sign in again.
Task<> AskToQuit() {
  using namespace Quelt::UI;
  const Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("hud.quitTitle"),
                                                  .confirm = QueltLoc::Get("hud.quitConfirm"),
                                                  .cancel = QueltLoc::Get("common.stay")});
  if (answer == Answer::Yes) Application::Now().AskToClose();
}

bool AsksBeforeQuitting() {
  if (DeviceManager::IsDesktop()) return false;
  AskToQuit().Forget();
  return true;
}

}  // namespace

void StartPeopleHeadset(Start& start) {
  start.Loaded(ExtendPlayers);
  start.BeforeFirstScene([] {
    QueltInput::PrimaryUses = [] { return QueltInteractable::Showing() > 0; };
    Quelt::UI::QueltTopBar::AsksFirst->Add(&AsksBeforeQuitting);
  });
  start.AfterFirstScene(QueltXRSession::Boot);
}
