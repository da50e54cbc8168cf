/*
 * Makes a camera the one that the camera manager and the player's movement use, where these exist;
 * null changes nothing.
 */
#include "app/people/headset/Viewing.h"

#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"

void ViewThrough(Camera* camera) {
  if (!camera) return;
  if (auto* cameras = CameraManager::Instance.Get()) cameras->currentActiveCamera = camera;
  if (PlayerMovement* player = PlayerMovement::Instance()) player->mainCamera = camera;
  camera->node().tag = "MainCamera";
}
