/*
 * Hands the Begin functions of input, headset, physics, pointer and sound to the Start object as
 * work for before the first scene, while bundles, animation, canvases and rendering add their own
 * through the functions called here.
 */
#include "engine/Start.h"

#include "engine/animation/Start.h"
#include "engine/bundles/Start.h"
#include "engine/headset/Headset.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/input/Input.h"
#include "engine/interface/Start.h"
#include "engine/physics/Physics.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Start.h"
#include "engine/sound/SoundSource.h"

void StartEngine(Start& start) {
  StartBundles(start);
  start.BeforeFirstScene(Input::Begin);
  start.BeforeFirstScene(Headset::Begin);
  start.BeforeFirstScene(HeadsetRig::Begin);
  start.BeforeFirstScene(Physics::Begin);
  start.BeforeFirstScene(WorldPointer::Begin);
  start.BeforeFirstScene(Sounds::Begin);
  StartAnimation(start);
  StartCanvases(start);
  StartRender(start);
}
