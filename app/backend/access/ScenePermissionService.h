#pragma once
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// The rights of the person who is signed in, in the open scene: edit it, edit its scenarios, host a session. Its owner
// and administrators may all of it; others what the backend says.
class ScenePermissionService final : public Component {
 public:
  static constexpr float RetryWaits[] = {1, 3, 8};  // seconds

  static ScenePermissionService& Instance();  // made when it is first needed, and kept
  static bool Exists() { return only_.Get(); }

  bool CanEditScene() const;  // with the tools for makers, which this device may lack
  bool MayEditScene() const;  // on whatever device: what others make for them there lasts
  bool CanEditScenarios() const;
  bool CanHost() const { return canHost || IsOwnerOrGlobalAdmin(); }
  static bool IsOwnerOrGlobalAdmin();
  static bool IsMobileDevice();
  static bool IsEditBlockedOnHeadset();
  bool IsEditBlockedOnMobile() const { return !allowForMobile && IsMobileDevice(); }
  bool IsEditBlockedOnThisDevice() const { return IsEditBlockedOnHeadset() || IsEditBlockedOnMobile(); }
  static inline PerRun<AnyOf<>> GrantedByTour;  // a room in which everybody tries it out

  void FetchForCurrentScene();
  Event<> OnPermissionsResolved;

  bool allowForMobile = false;                                           // whether phones and tablets may edit at all
  bool canEditScene = false, canEditScenarios = false, canHost = false;  // by the backend
  bool isLoaded = false;
  void OnCreate() override;

 private:
  Task<> Check(int scene, int asked);
  void Resolve();
  static inline Only<ScenePermissionService> only_;
  bool madeInCode_ = false;
  int asking_ = 0;
};
