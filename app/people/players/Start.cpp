/*
 * Registers the pass-through and materialize set-ups to run after the first scene.
 */
#include "app/people/players/QueltMaterialize.h"
#include "app/people/players/QueltPlayerPassThrough.h"
#include "engine/scene/Program.h"

void StartPeoplePlayers(Start& start) {
  start.AfterFirstScene(QueltPlayerPassThrough::Boot);
  start.AfterFirstScene(QueltMaterialize::Listen);
}
