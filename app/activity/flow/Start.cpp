#include "app/activity/flow/PersonLists.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/flow/WaitingScripts.h"
#include "app/network/hub/PlayValues.h"
#include "engine/scene/Program.h"

void StartActivityFlow(Start& start) {
  start.Loaded([] {
    using namespace Quelt::Creator;
    PlayValues::Add(PlayValues::Decided, {PersonLists::MayNotUse, PersonLists::OfferedTalks});
    PlayValues::Add(PlayValues::OfPerson, {PersonValues::Prefix});
  });
  start.Loaded(&Quelt::Creator::PersonLists::Boot);
  start.Loaded(&Quelt::Creator::PersonValues::Boot);
  start.Loaded(&Quelt::Creator::WaitingScripts::Boot);
}
