/*
 * Prefers the player's own main camera to the general one; without either, `Eye` is null as well.
 */
#include "app/people/pointing/QueltViewer.h"

#include "app/people/moving/PlayerMovement.h"

::Camera* QueltViewer::Camera() {
  PlayerMovement* player = PlayerMovement::Instance();
  return player && player->mainCamera ? player->mainCamera.Get() : ::Camera::Main();
}

Node* QueltViewer::Eye() {
  ::Camera* camera = Camera();
  return camera ? &camera->node() : nullptr;
}
