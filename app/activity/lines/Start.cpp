/*
 * Has the dialogue library start listening after the first scene.
 */
#include "app/activity/lines/DialogueLibrary.h"
#include "engine/scene/Program.h"

void StartActivityLines(Start& start) { start.AfterFirstScene(&Quelt::Creator::DialogueLibrary::Boot); }
