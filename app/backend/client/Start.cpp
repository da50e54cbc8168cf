/*
 * Hands two steps to the program's start, both to run before the first scene.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/Outbox.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartBackendClient(Start& start) {
  start.BeforeFirstScene([] { Scenes::Kept().Add("Backend").Add<ApiConnection>(); });
  start.BeforeFirstScene(&Quelt::Creator::Outbox::Boot);
}
