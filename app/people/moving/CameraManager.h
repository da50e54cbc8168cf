#pragma once
#include "app/people/moving/CameraOrbit.h"
#include "base/Only.h"
#include "engine/sound/SoundSource.h"

// How the person who plays here sees the room: from behind themselves or with their own eyes, and where they hear it.
class CameraManager final : public Component {
 public:
  static inline Only<CameraManager> Instance;

  Ref<Camera> currentActiveCamera;
  std::vector<Ref<CameraOrbit>> orbits;  // from behind, with one's own eyes
  bool isFps = false;
  Ref<Node> originalFpsObject, OriginalTPSObject;  // what they look at unless somebody wants a closer look
  float OriginalfpsMaxDistance = 0, OriginaltpsMaxDistance = 0;
  Ref<SoundListener> playerAudioListener, cameraAudioListener;

  void EnablePlayerAudioListener() { HearFrom(false); }
  void EnableCameraAudioListener() { HearFrom(true); }
  void DisableCameraOrbits(bool disable);
  void SetFpsCameraTarget(Node* target);
  void Set3RDCameraTarget(Node* target);
  void showFpsCamera() { Show(true); }
  void show3rdCamera() { Show(false); }
  void showCorrectCamera() { Show(isFps); }
  void switchCamera();
  void resetCameras();
  void changeCameraTarget(Node* target);  // of both, for a closer look

  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  void OnDressed(Node& head);
  void HearFrom(bool camera);
  void Show(bool fps);
  Ref<Camera> own_;    // a headset brings another one, which stays after the room
  float farther_ = 0;  // how far away one looked before
  CameraOrbit* Orbit(bool fps) const { return orbits.size() > fps ? orbits[fps].Get() : nullptr; }
};

// Switches between the two views: whoever comes very close looks through their own eyes, and pulls out again.
class QueltZoomCameraMode final : public Component {
 public:
  float enterFirstPersonAt = 0.9f, leaveFirstPersonAt = 1.8f;  // metres
  float settleSeconds = 0.12f;
  float firstPersonPullOut = 12;  // metres for a unit of the wheel
  float pinchPullOut = 4;         // metres for the height of the screen
  void OnFrame() override;

 private:
  void PullOut(CameraOrbit& orbit) const;
  float heldFor_ = 0;
  bool wanted_ = false;
};
