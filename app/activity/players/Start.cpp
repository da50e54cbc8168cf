#include "app/activity/players/QueltPlayers.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::Creator::QueltPlayers;

void StartActivityPlayers(Start& start) {
  start.Loaded(&QueltPlayers::Boot);
  start.AfterFirstScene([] { Scenes::Kept().Add("QueltPlayers").Add<QueltPlayers>(); });
}
