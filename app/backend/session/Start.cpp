#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Adds the parts that live from the first scene to the last.
void AddSession() {
  Node& session = Scenes::Kept().Add("Session");
  session.Add<UserData>();
  session.Add<SceneData>();
  session.Add<TPSaver>();
}

}  // namespace

void StartBackendSession(Start& start) { start.BeforeFirstScene(AddSession); }
