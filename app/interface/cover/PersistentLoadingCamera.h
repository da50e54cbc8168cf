#pragma once
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"

// Covers the whole screen, and keeps clicks away, while scenes change. Raised before a change, it drops by itself once
// the new scene has a camera of its own. What is seen of it comes from the template "LoadingCanvas", or is black.
class PersistentLoadingCamera final : public Component {
 public:
  static constexpr int CoverSortingOrder = 30000;
  static constexpr std::string_view CanvasTemplate = "LoadingCanvas";
  static inline Only<PersistentLoadingCamera> Instance;
  static inline PerRun<bool> SuppressCamera{false};  // a headset draws the canvas itself

  Ref<Canvas> loadingCanvas;
  Ref<Camera> loadingCamera;
  float cameraWaitTimeout = 10;                           // seconds for which it waits for a scene's camera
  std::vector<std::string> excludedScenes{"StartScene"};  // those with a loading screen of their own

  static bool CoverUp();
  void ActivateLoadingCamera();
  void DeactivateLoadingCamera();
  void PrepareForSceneTransition() { ActivateLoadingCamera(); }
  void Block(bool on);  // clicks

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Build();
  bool Up() const;
  void OnSceneLoaded(Scene& scene, SceneMode mode);
  Routine DeactivateAfterDelay();
  Ref<Node> pointerBlocker_;
  Ref<RunningRoutine> dropping_;
  bool waiting_ = false;
  double waitsSince_ = 0;
};
