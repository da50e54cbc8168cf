#include "app/lab/studio/LabLibrary.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabStudio(Start& start) { start.AfterFirstScene(&LabLibrary::Boot); }
