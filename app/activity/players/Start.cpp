/*
 * Ties the activity players into the program's start: both Boot functions run on loading, and the
 * QueltPlayers component joins the kept scene only after the first scene.
 */
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/players/RoleGifts.h"
#include "app/space/media/QueltPdfBoard.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartActivityPlayers(Start& start) {
  start.Loaded(&QueltPlayers::Boot);
  start.Loaded(&RoleGifts::Boot);
  start.Loaded([] { QueltPdfBoard::Leads->Add([] { return QueltPlayers::Leads(); }); });
  start.AfterFirstScene([] { Scenes::Kept().Add("QueltPlayers").Add<QueltPlayers>(); });
}
