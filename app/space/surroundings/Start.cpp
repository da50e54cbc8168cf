#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Program.h"

void StartSpaceSurroundings(Start& start) { start.Loaded(Surroundings::AddTemplates); }
