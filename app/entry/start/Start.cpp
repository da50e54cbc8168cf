/*
 * Registers the start and login scenes, and before the first scene prepares the credentials and
 * gives the rooms their callbacks for signing out.
 */
#include "app/entry/start/Start.h"

#include "app/entry/rooms/QueltPhotonAuth.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/entry/start/LoginManager.h"
#include "app/entry/start/StartScreen.h"
#include "base/Credentials.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

void AddScenes() {
  Scenes::Add("StartScene", BuildStartScene);
  Scenes::Add("LoginScene", BuildLoginScene);
}

void HookUpSigningOut() {
  Credentials::Prepare();
  QueltPhotonAuth::signOut = Action<>(&LogoutManager::SignOut);
  // Read anew at each call, so the answer follows the present state and not that of the start.
  VirtualWorldManager::signingOut = std::function([] { return LogoutManager::SigningOut.Get(); });
}

}  // namespace

void StartSigningIn(Start& start) {
  start.Loaded(AddScenes);
  start.BeforeFirstScene(HookUpSigningOut);
}
