/*
 * Has the dialogues section boot after the first scene, not before.
 */
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "engine/scene/Program.h"

void StartActivityDialoguesStudio(Start& start) { start.AfterFirstScene(&Quelt::Creator::DialoguesSection::Boot); }
