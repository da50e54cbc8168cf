/*
 * Registers three steps to run before the first scene: the headset, then its rig, then its eyes.
 */
#include "engine/headset/Headset.h"
#include "engine/headset/HeadsetEyes.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/scene/Program.h"

void StartEngineHeadset(Start& start) {
  start.BeforeFirstScene(Headset::Begin);
  start.BeforeFirstScene(HeadsetRig::Begin);
  start.BeforeFirstScene(HeadsetEyes::Begin);
}
