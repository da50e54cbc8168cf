/*
 * Only hands PersonLists::Boot to the start, through Loaded.
 */
#include "app/activity/flow/PersonLists.h"
#include "engine/scene/Program.h"

void StartActivityFlow(Start& start) { start.Loaded(&Quelt::Creator::PersonLists::Boot); }
