/*
 * Has Input::Begin run before the first scene of the program.
 */
#include "engine/input/Input.h"
#include "engine/scene/Program.h"

void StartEngineInput(Start& start) { start.BeforeFirstScene(Input::Begin); }
