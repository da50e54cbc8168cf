#include "app/space/elements/ElementTemplates.h"
#include "app/space/physics/ElementPhysics.h"
#include "engine/scene/Program.h"

void StartSpacePhysics(Start& start) { start.Loaded(ElementTemplates::AddToAll<ElementPhysics>); }
