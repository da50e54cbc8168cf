/*
 * Keeps one UserData, one SceneData and one TPSaver across changes of scene: the first of each to
 * be created enters itself as the instance and has its node kept.
 */
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "engine/scene/Scene.h"

void UserData::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  Scenes::Keep(node());
}

void UserData::ClearData() {
  isLoggedIn = isAdmin = isCurrentSceneOwner = false;
  for (std::string* text : {&username, &token, &id, &image, &avatarLink, &refreshToken}) text->clear();
  // -1 stands for not known, so no tutorial number of the last person passes to the next.
  tutorialPc = tutorialMobile = tutorialVr = -1;
  PersonMemory::EndVisit();
}

void SceneData::OnCreate() {
  if (instance.Get()) return;
  instance = this;
  Scenes::Keep(node());
}

void SceneData::Entering(int spaceId, std::string_view mode) {
  spaceApiId = spaceId;
  roomMode = mode == Solo ? Solo : Together;
}

void TPSaver::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  Scenes::Keep(node());
}
