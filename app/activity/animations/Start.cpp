#include "app/activity/animations/AnimationTrigger.h"
#include "app/activity/animations/AnimationsTab.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

void Shift(Json& properties, Vector3 by) {
  const auto block = properties.find(Keyframes::Kind);
  if (block == properties.end()) return;
  KeyframesBlock moved = Record::Read<KeyframesBlock>(*block, Record::Blocks).OrDefault();
  for (CustomAnimation& animation : moved.animations) {
    for (AnimationStep& step : animation.steps) {
      for (AnimationTransform* pose : {&step.startTransform, &step.endTransform})
        pose->localPosition = Vector3(pose->localPosition) + by;
    }
  }
  *block = Record::ToTree(moved, Record::Blocks);
}

}  // namespace

void StartActivityAnimations(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<Keyframes>(Keyframes::Kind);
    AnimationsTab::Register();
    AnimationSystem::Boot();
    RegisterAnimationTrigger();
    PlacesInSettings::Shifting->Listen(Action<Json&, Vector3>(&Shift));
  });
}
