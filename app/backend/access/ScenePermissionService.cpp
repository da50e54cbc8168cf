/*
 * Works out what the signed-in person may do in the open scene from three sources: flags fetched
 * from the backend, ownership or administration noted in UserData, and what GrantedByTour says.
 * FetchForCurrentScene clears the flags, then either starts Check, which asks the backend and
 * repeats after failures, or goes straight to Resolve, which tells the listeners. Until an answer
 * comes the flags stay false, so the rights rest on the other two sources. The counter asking_
 * marks the newest fetch, and an older Check that wakes up later stops without touching the flags.
 */
#include "app/backend/access/ScenePermissionService.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Log.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

constexpr float LaterWait = 30;  // seconds

struct ScenePermissionData {
  int scene_id = 0, user_id = 0;
  std::string permission;
  bool is_owner = false, can_edit_scene = false, can_edit_scenarios = false, can_host = false;
  bool has_required_permission = false;
  FIELDS(scene_id, user_id, permission, is_owner, can_edit_scene, can_edit_scenarios, can_host, has_required_permission)
};
struct ScenePermissionCheckResponse {
  bool success = false;
  std::optional<ScenePermissionData> data;
  FIELDS(success, data)
};

// A ready-made space without a saved scene is the same for everybody: nothing can be put there.
bool KeepsChanges() {
  const TPSaver* open = TPSaver::Instance.Get();
  return !open || open->sceneID != TPSaver::NoSavedScene;
}

}  // namespace

ScenePermissionService& ScenePermissionService::Instance() {
  if (!Exists())
    Scenes::Kept().Add("ScenePermissionService").Add<ScenePermissionService>([](auto& made) {
      made.madeInCode_ = true;
    });
  return *only_;
}

// A newcomer beside an existing service hands over at most its allowForMobile before it is
// destroyed. That happens once: the exchange clears the mark, so the next newcomer changes
// nothing.
void ScenePermissionService::OnCreate() {
  if (!Exists()) {
    only_ = this;
    return Scenes::Keep(node());
  }
  // The first one that stands in a scene decides, also when somebody needed one before.
  if (std::exchange(only_->madeInCode_, false)) only_->allowForMobile = allowForMobile;
  Destroy(node());
}

// ---- what they may

bool ScenePermissionService::IsOwnerOrGlobalAdmin() {
  UserData* user = UserData::Instance.Get();
  return user && (user->isAdmin || user->isCurrentSceneOwner);
}

bool ScenePermissionService::IsMobileDevice() { return DeviceManager::IsMobile(); }
bool ScenePermissionService::IsEditBlockedOnHeadset() { return DeviceManager::IsHeadset(); }

bool ScenePermissionService::CanEditScene() const { return !IsEditBlockedOnThisDevice() && MayEditScene(); }

bool ScenePermissionService::MayEditScene() const {
  return KeepsChanges() && (canEditScene || IsOwnerOrGlobalAdmin() || GrantedByTour.Get()());
}

// The device blocks only what the tour grants here. The backend's flag and ownership count on a
// headset or phone too, unlike in CanEditScene.
bool ScenePermissionService::CanEditScenarios() const {
  const bool byTour = !IsEditBlockedOnThisDevice() && GrantedByTour.Get()();
  return KeepsChanges() && (canEditScenarios || IsOwnerOrGlobalAdmin() || byTour);
}

// ---- what the backend says

void ScenePermissionService::FetchForCurrentScene() {
  canEditScene = canEditScenarios = canHost = isLoaded = false;
  // Raised even when nothing will be asked, so that a Check still waiting for the former scene
  // can't write its rights into this one.
  ++asking_;
  UserData* user = UserData::Instance.Get();
  TPSaver* open = TPSaver::Instance.Get();
  const bool asks = user && user->isLoggedIn && !IsOwnerOrGlobalAdmin() && open && open->sceneID >= 0;
  if (asks && ApiConnection::Instance)
    Check(open->sceneID, asking_).Forget();
  else
    Resolve();
}

// Failures are followed by waits of 1, 3 and 8 seconds. When the fourth attempt fails too, Resolve
// runs with the flags still false, and the asking goes on every 30 seconds. A later success calls
// Resolve again, so listeners can be told twice for one fetch.
Task<> ScenePermissionService::Check(int scene, int asked) {
  for (size_t attempt = 0;; ++attempt) {
    if (!UserData::Instance) co_return;
    Reading<ScenePermissionCheckResponse> reply = co_await QueltCreatorApi::Get<ScenePermissionCheckResponse>(
        "/ScenePermissions/check/" + std::to_string(scene), 10);
    if (Ended() || asked != asking_) co_return;
    if (reply) {
      // An answer without data grants nothing, but still counts as resolved.
      if (const auto& may = reply->data) {
        canEditScene = may->can_edit_scene;
        canEditScenarios = may->can_edit_scenarios;
        canHost = may->can_host;
      }
      co_return Resolve();
    }
    const bool expired = ApiConnection::LooksExpired(reply.why), early = attempt < std::size(RetryWaits);
    if (expired || attempt == std::size(RetryWaits)) {
      Log::Error("ScenePermission check failed: " + reply.why);
      Resolve();  // nobody waits for it any longer
    } else if (early) {
      Log::Warning("ScenePermission check failed (" + reply.why + "); asking again.");
    }
    if (expired) co_return;
    co_await RealSeconds(early ? RetryWaits[attempt] : LaterWait);
    if (Ended() || asked != asking_) co_return;
  }
}

void ScenePermissionService::Resolve() {
  isLoaded = true;
  OnPermissionsResolved();
}
