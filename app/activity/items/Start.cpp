#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/players/RoleGifts.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

void GiveItemsOf(const RoleDef& role) {
  for (const std::string& type : role.does.items) ItemGifts::GiveHere(type, 1);
}

}  // namespace

void StartActivityItems(Start& start) {
  start.AfterFirstScene(&QueltItems::Boot);
  start.AfterFirstScene(&ItemGifts::Boot);
  start.Loaded([] { RoleGifts::Add(&GiveItemsOf); });
}
