#include "app/people/pointing/QueltViewer.h"

#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"

::Camera* QueltViewer::Camera() {
  PlayerMovement* player = PlayerMovement::Instance();
  return player && player->mainCamera ? player->mainCamera.Get() : ::Camera::Main();
}

Node* QueltViewer::Eye() {
  ::Camera* camera = Camera();
  return camera ? &camera->node() : nullptr;
}

void QueltViewer::Register(::Camera* camera) {
  if (!camera) return;
  if (auto* cameras = CameraManager::Instance.Get()) cameras->currentActiveCamera = camera;
  if (PlayerMovement* player = PlayerMovement::Instance()) player->mainCamera = camera;
  camera->node().tag = "MainCamera";
}
