/*
 * Has the lounge's Boot called after the first scene.
 */
#include "app/home/lounge/QueltLounge.h"
#include "engine/scene/Program.h"

void StartHomeLounge(Start& start) { start.AfterFirstScene(&QueltLounge::Boot); }
