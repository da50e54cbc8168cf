/*
 * Brings people to a tour that starts from the home screen, wherever they ask for it. One object
 * in the kept scene hears when the home scene loads or stays, waits until it can be used, then
 * grants the wish in onHome_ or, failing that, may offer the home tour. A wish made in another
 * room is stored before that room is left and taken out on arrival.
 */
#include "app/classroom/tours/QueltTutorialDirector.h"

#include "app/backend/client/QueltTutorialAccount.h"
#include "app/backend/session/QueltTutorialSession.h"
#include "app/backend/session/UserData.h"
#include "app/classroom/tours/QueltHomeTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace Quelt::Tutorial {

namespace {

constexpr const char* HomeScene = "HomeScene";

bool HomeIsReady() { return QueltHomeTour::IsHomeReady() && Multiplayer::Client().ready(); }

}  // namespace

void QueltTutorialDirector::Boot() {
  if (!instance) instance = Scenes::Kept().Add("QueltTutorialDirector").Add<QueltTutorialDirector>();
}

void QueltTutorialDirector::OnEnable() {
  Scenes::loaded().Listen(this, &QueltTutorialDirector::OnLoaded);
  QueltLoadingHome::Stays->Listen(this, &QueltTutorialDirector::ComeHome);
}

void QueltTutorialDirector::OnLoaded(Scene& scene, SceneMode mode) {
  if (scene.name == HomeScene) ComeHome();
}

void QueltTutorialDirector::ComeHome() {
  // An arrival can be announced both by the loaded scene and by Stays. Ending the older wait first
  // keeps two of them from each starting a tour.
  StopRoutines();
  Run(Home());
}

Routine QueltTutorialDirector::Home() {
  const double giveUp = Clock::RealTime() + Patience;
  while (!HomeIsReady() && Clock::RealTime() < giveUp) co_await NextFrame();
  // Giving up leaves onHome_ as it is, so the wish is still there at the next arrival.
  if (!HomeIsReady()) co_return;
  // The exchange empties onHome_, so a wish is granted once. The id goes into the set last, after
  // GoOn and ShouldOffer, so that only somebody who really gets the tour now counts as offered.
  if (const Action<> wanted = std::exchange(*onHome_, {}))
    wanted();
  else if (!QueltHomeTour::GoOn() && QueltTutorialAccount::ShouldOffer() &&
           offered_.insert(UserData::Instance->id).second)
    QueltHomeTour::Begin();
}

void QueltTutorialDirector::RequestHomeTour() {
  Boot();
  if (Scenes::Active().name != HomeScene) return LeaveRoomThen(Action<>(&QueltHomeTour::Begin));
  QueltSettingsPanel::Close();
  QueltHomeTour::Begin();
}

void QueltTutorialDirector::RequestWorldTour() {
  Boot();
  if (!QueltTutorialSession::InTourRoom() && Scenes::Active().name != HomeScene)
    return LeaveRoomThen(Action<>(&QueltWorldTourEntry::Enter));
  QueltSettingsPanel::Close();
  // In the room of the tour there is nothing to start, so closing the settings is all that
  // happens.
  if (QueltTutorialSession::InTourRoom()) return;
  QueltHomeTour::Abort();
  QueltWorldTourEntry::Enter();
}

Task<> QueltTutorialDirector::AskToLeave(Action<> then) {
  const Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("hud.leaveTitle"),
                                                  .message = QueltLoc::Get("hud.leaveMessage"),
                                                  .confirm = QueltLoc::Get("tutorial.ui.leaveConfirm"),
                                                  .cancel = QueltLoc::Get("common.cancel")});
  // A maker of the room may have to save it first.
  if (answer != Answer::Yes || !co_await UnsavedWork::MayGo() || !instance) co_return;
  *instance->onHome_ = then;
  // The wish has to be stored by now, as Home() looks for it after the home scene has loaded.
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

void QueltTutorialDirector::LeaveRoomThen(Action<> then) {
  Boot();
  QueltSettingsPanel::Close();
  AskToLeave(std::move(then)).Forget();
}

}  // namespace Quelt::Tutorial
