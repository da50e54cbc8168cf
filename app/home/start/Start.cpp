/*
 * Registers the builders of the start and sign-in scenes by name while the program loads, and
 * before the first scene prepares the credentials and ties the network code's sign-out hooks to
 * LogoutManager.
 */
#include "app/home/start/LoginManager.h"
#include "app/home/start/StartScreen.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/VirtualWorldManager.h"
#include "base/data/Credentials.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

void AddScenes() {
  Scenes::Add("StartScene", BuildStartScene);
  Scenes::Add("LoginScene", BuildLoginScene);
}

void HookUpSigningOut() {
  Credentials::Prepare();
  QueltPhotonAuth::signOut->Listen(Action<>(&LogoutManager::SignOut));
  VirtualWorldManager::signingOut->Add([] { return LogoutManager::SigningOut.Get(); });
}

}  // namespace

void StartHomeStart(Start& start) {
  start.Loaded(AddScenes);
  start.BeforeFirstScene(HookUpSigningOut);
}
