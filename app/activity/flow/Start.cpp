#include "app/activity/flow/PersonLists.h"
#include "app/activity/flow/PersonValues.h"
#include "engine/scene/Program.h"

void StartActivityFlow(Start& start) {
  start.Loaded(&Quelt::Creator::PersonLists::Boot);
  start.Loaded(&Quelt::Creator::PersonValues::Boot);
}
