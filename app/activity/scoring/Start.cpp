/*
 * Registers the scores' Boot with the program's start, under Loaded.
 */
#include "app/activity/scoring/QueltScore.h"
#include "engine/scene/Program.h"

void StartActivityScoring(Start& start) { start.Loaded(&Quelt::Creator::QueltScore::Boot); }
