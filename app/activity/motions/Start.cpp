#include "app/activity/motions/QueltAnimations.h"
#include "engine/scene/Program.h"

void StartActivityMotions(Start& start) { start.AfterFirstScene(&Quelt::Creator::QueltAnimations::Boot); }
