/*
 * Puts the start of the blocks' world in order. The Register functions are handed over as Loaded
 * steps, the listeners for script copies and for putting back are set up before the first scene,
 * and the effects for single persons start after it.
 */
#include "app/blocks/world/EffectsForOne.h"
#include "app/blocks/world/PutBack.h"
#include "app/blocks/world/ScriptCopies.h"
#include "app/blocks/world/World.h"
#include "engine/scene/Program.h"

void StartBlocksWorld(Start& start) {
  start.Loaded(RegisterWorldTriggers);
  start.Loaded(RegisterMotion);
  start.Loaded(RegisterThings);
  start.Loaded(RegisterPlayerActions);
  start.Loaded(RegisterReporters);
  start.Loaded(RegisterWorldEffects);
  start.Loaded(RegisterAnimations);
  start.Loaded(RegisterMedia);
  start.Loaded(RegisterElementTriggers);
  start.Loaded(RegisterPlayerTriggers);
  start.Loaded(RegisterCollisionTriggers);
  start.Loaded(RegisterDevices);
  start.Loaded(RegisterTextPlates);
  start.Loaded(RegisterScriptCopies);
  start.BeforeFirstScene(ScriptCopies::Begin);
  start.BeforeFirstScene(PutBack::Boot);
  start.AfterFirstScene(EffectsForOne::Boot);
}
