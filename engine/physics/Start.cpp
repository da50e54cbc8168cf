/*
 * Has physics and the world pointer begin before the first scene.
 */
#include "engine/physics/Physics.h"
#include "engine/physics/WorldPointer.h"
#include "engine/scene/Program.h"

void StartEnginePhysics(Start& start) {
  start.BeforeFirstScene(Physics::Begin);
  start.BeforeFirstScene(WorldPointer::Begin);
}
