/*
 * Sets up the way from the start screen into a room. The session's data and the backend connection
 * are added to the kept scenes by a callback handed over for before the first scene; then the
 * parts register themselves in turn.
 */
#include "app/entry/Start.h"

#include "app/entry/backend/ApiConnection.h"
#include "app/entry/content/Start.h"
#include "app/entry/entering/Start.h"
#include "app/entry/home/Start.h"
#include "app/entry/rooms/Start.h"
#include "app/entry/session/SceneData.h"
#include "app/entry/session/TPSaver.h"
#include "app/entry/session/UserData.h"
#include "app/entry/start/Start.h"
#include "engine/scene/Scene.h"

namespace {

// What the whole way needs, from the first scene to the last.
void AddSession() {
  Node& session = Scenes::Kept().Add("Session");
  session.Add<UserData>();
  session.Add<SceneData>();
  session.Add<TPSaver>();
  Scenes::Kept().Add("Backend").Add<ApiConnection>();
}

}  // namespace

void StartEntry(Start& start) {
  start.BeforeFirstScene(AddSession);
  StartContent(start);
  StartRooms(start);
  StartEntering(start);
  StartSigningIn(start);
  StartHome(start);
}
