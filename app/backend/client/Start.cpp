#include "app/backend/client/ApiConnection.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartBackendClient(Start& start) {
  start.BeforeFirstScene([] { Scenes::Kept().Add("Backend").Add<ApiConnection>(); });
}
