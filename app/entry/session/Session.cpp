/*
 * Keeps the data of a session alive across scene changes: the first object of each kind becomes
 * the instance and is kept. A later UserData or TPSaver destroys its node, while a later SceneData
 * merely stays unregistered.
 */
#include "app/entry/session/SceneData.h"
#include "app/entry/session/TPSaver.h"
#include "app/entry/session/UserData.h"
#include "engine/scene/Scene.h"

void UserData::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = Ref<UserData>(this);
  Scenes::Keep(node());
}

void UserData::ClearData() {
  isLoggedIn = isAdmin = isCurrentSceneOwner = false;
  for (std::string* text : {&username, &token, &id, &image, &avatarLink, &refreshToken}) text->clear();
  tutorialPc = tutorialMobile = tutorialVr = -1;
}

void SceneData::OnCreate() {
  if (instance.Get()) return;
  instance = Ref<SceneData>(this);
  Scenes::Keep(node());
}

void SceneData::Entering(int spaceId, std::string_view mode) {
  spaceApiId = spaceId;
  // Whatever isn't Solo becomes Together, an empty or unknown word too.
  roomMode = mode == Solo ? Solo : Together;
}

void TPSaver::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = Ref<TPSaver>(this);
  Scenes::Keep(node());
}
