/*
 * Hides scene changes behind one camera and canvas that are kept from scene to scene.
 * ActivateLoadingCamera raises the cover; when a scene has then loaded, OnSceneLoaded sets
 * waiting_, and OnFrame looks for a main camera other than the loading one. Once there is one,
 * DeactivateAfterDelay drops the cover; if none comes within cameraWaitTimeout, OnFrame drops it
 * itself. The routine is held in dropping_, so that a new change can stop a drop still pending.
 */
#include "app/interface/cover/PersistentLoadingCamera.h"

#include "app/interface/widgets/QueltContextMenu.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

void PersistentLoadingCamera::OnCreate() {
  // A second one removes its own node before it builds or listens to anything, so the first keeps
  // its cover.
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  Scenes::Keep(node());
  Build();
  Scenes::loaded().Listen(this, &PersistentLoadingCamera::OnSceneLoaded);
}

void PersistentLoadingCamera::Build() {
  const auto ui = static_cast<uint8_t>(Layers::Number("UI"));
  if (!loadingCamera) {
    loadingCamera = node().AddChild("PersistentLoadingCamera").Add<Camera>([&](Camera& camera) {
      camera.clear = Camera::Clear::Color;
      camera.background = {0, 0, 0, 1};
      camera.layers = 1u << ui;
    });
  }
  loadingCamera->depth = 1000;
  loadingCamera->SetEnabled(false);
  if (loadingCanvas) {
    // An overlay canvas stays as it is; one of another kind is tied to the loading camera.
    if (loadingCanvas->kind() != Canvas::Kind::Overlay) {
      loadingCanvas->SetKind(Canvas::Kind::Camera);
      loadingCanvas->SetCamera(loadingCamera.Get());
    }
    if (!loadingCanvas->node().IsBelow(node())) loadingCanvas->node().SetParent(&node(), Keep::Local);
  } else {
    Node& screen = loadingCamera->node().AddChild("LoadingCanvas");
    screen.layer = ui;
    loadingCanvas = screen.Add<Canvas>([&](Canvas& canvas) {
      canvas.SetKind(Canvas::Kind::Camera);
      canvas.SetCamera(loadingCamera.Get());
      canvas.SetPlaneDistance(1);
      canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}});
    });
    screen.Add<PointerTester>();
    Node& black = screen.AddChild("BlackScreen");
    black.layer = ui;
    black.Add<Box>().Fill();
    black.Add<Image>().SetColor({0, 0, 0, 1});
  }
  loadingCanvas->SetOrder(CoverSortingOrder);
  loadingCanvas->node().SetActive(false);
}

bool PersistentLoadingCamera::CoverUp() { return Instance.Get() && Instance->Up(); }

bool PersistentLoadingCamera::Up() const {
  // ActivateLoadingCamera leaves the camera off under SuppressCamera, so an active canvas then
  // counts as a raised cover.
  return loadingCamera &&
         (loadingCamera->enabled() || (SuppressCamera && loadingCanvas && loadingCanvas->node().active()));
}

void PersistentLoadingCamera::ActivateLoadingCamera() {
  if (!loadingCamera) return;
  Quelt::UI::QueltContextMenu::Close();  // it would lie above
  if (!SuppressCamera) loadingCamera->SetEnabled(true);
  if (loadingCanvas) loadingCanvas->node().SetActive(true);
  // Left running, that routine would take the new cover down within two frames.
  if (dropping_) dropping_->Stop();  // it was about to drop after the scene before
  Block(true);
  waiting_ = false;
}

void PersistentLoadingCamera::DeactivateLoadingCamera() {
  if (!loadingCamera) return;
  loadingCamera->SetEnabled(false);
  if (loadingCanvas) loadingCanvas->node().SetActive(false);
  Block(false);
  waiting_ = false;
}

void PersistentLoadingCamera::Block(bool on) {
  if (!loadingCanvas) return;
  if (!pointerBlocker_) {
    // Nothing needs building just to switch it off.
    if (!on) return;
    Node& blocker = loadingCanvas->node().AddChild("PointerBlocker");
    blocker.layer = loadingCanvas->node().layer;
    blocker.SetIndex(0);  // behind whatever else there is to click
    blocker.Add<Box>().Fill();
    blocker.Add<Image>().SetColor({0, 0, 0, 0});
    pointerBlocker_ = blocker;
  }
  pointerBlocker_->SetActive(on);
}

void PersistentLoadingCamera::OnSceneLoaded(Scene& scene, SceneMode) {
  if (std::find(excludedScenes.begin(), excludedScenes.end(), scene.name) != excludedScenes.end()) {
    return DeactivateLoadingCamera();
  }
  if (!Up()) return;
  waiting_ = true;
  // OnFrame puts the component to rest while nothing is awaited, so it must be woken for the new
  // wait.
  Wake();
  waitsSince_ = Clock::Time();
}

void PersistentLoadingCamera::OnFrame() {
  if (!waiting_) return Rest();
  Camera* main = Camera::Main();
  // With a timeout of 10, a scene loaded at 100 s and still without such a camera is uncovered at
  // the first frame past 110 s.
  if (main && loadingCamera != main) {
    waiting_ = false;
    dropping_ = Run(DeactivateAfterDelay());
  } else if (Clock::Time() - waitsSince_ > cameraWaitTimeout) {
    DeactivateLoadingCamera();
  }
}

Routine PersistentLoadingCamera::DeactivateAfterDelay() {
  co_await NextFrame();
  co_await NextFrame();
  DeactivateLoadingCamera();
}
