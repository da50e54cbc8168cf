#include "app/activity/animations/AnimationTrigger.h"
#include "app/activity/animations/AnimationsTab.h"
#include "app/space/elements/SceneMaker.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityAnimations(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<Keyframes>(Keyframes::Kind);
    AnimationsTab::Register();
    AnimationSystem::Boot();
    RegisterAnimationTrigger();
  });
}
