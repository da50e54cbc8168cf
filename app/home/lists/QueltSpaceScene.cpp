/*
 * Turns an entry of the backend into a space, gives it a name for people, hands its saved scene to
 * the session, and decides whether the running device can enter it.
 */
#include "app/home/lists/QueltSpaceScene.h"

#include "app/backend/session/TPSaver.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"

using Quelt::UI::QueltDefaultNames;

// A device flag counts only when it is exactly 1. A scene id of 7 stays 7, while a missing one, 0
// or a negative one becomes -1, which HasSavedScene() takes as none.
QueltSpaceScene::QueltSpaceScene(const QueltSpaceApiEntry& entry)
    : queltSceneName(entry.sceneName),
      queltSceneObjectName(entry.sceneObjectName),
      isQuest(entry.isQuest == 1),
      isRift(entry.isRift == 1),
      isPC(entry.isPc == 1),
      isMobile(entry.isMobile == 1),
      apiId(entry.id),
      sceneId(entry.sceneId.value_or(-1) >= 1 ? *entry.sceneId : -1),
      imageUrl(entry.image),
      shareLink(entry.link) {}

std::string QueltSpaceScene::Title() const { return QueltDefaultNames::Show(queltSceneName); }

bool QueltSpaceScene::IsCalled(std::string_view name) const { return QueltDefaultNames::Show(name) == Title(); }

void QueltSpaceScene::UseItsScene() const {
  TPSaver* chosen = TPSaver::Instance.Get();
  if (!chosen) return;
  // Both fields are written in either case, so nothing of an earlier choice remains: saved scene 7
  // gives 7 and -1, no saved scene gives NoSavedScene twice.
  chosen->sceneID = HasSavedScene() ? sceneId : TPSaver::NoSavedScene;
  chosen->tpId = HasSavedScene() ? -1 : TPSaver::NoSavedScene;
}

bool QueltSpacePlatform::Supports(const QueltSpaceScene* space) {
  if (!space) return false;
  DeviceManager* manager = DeviceManager::Instance.Get();
  // Detects the device itself as long as no DeviceManager exists.
  switch (manager ? manager->myDevice : DeviceManager::Detect()) {
    case DeviceManager::VR: return SupportsThisHeadset(*space);
    case DeviceManager::MOBILE: return space->isMobile;
    default: return space->isPC;
  }
}

bool QueltSpacePlatform::SupportsThisHeadset(const QueltSpaceScene& space) {
#if defined(__ANDROID__)
  return space.isQuest;  // it runs the program by itself
#else
  return space.isRift;
#endif
}
