/*
 * Hooks the animations into the program's start: the record kind, the inspector page, the
 * animation system and its trigger are set up once loading is done. Keyframes hold places in the
 * world, so two listeners also rewrite the stored poses when the settings of a thing are shifted
 * or remeasured.
 */
#include "app/activity/animations/AnimationTrigger.h"
#include "app/activity/animations/AnimationsTab.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Settings without a keyframes block are left as they are. Both ends of a step change, so a step
// that began where the last one ended still does.
template <class F>
void EachPose(Json& properties, F change) {
  const auto block = properties.find(Keyframes::Kind);
  if (block == properties.end()) return;
  KeyframesBlock moved = Record::Read<KeyframesBlock>(*block, Record::Blocks).OrDefault();
  for (CustomAnimation& animation : moved.animations) {
    for (AnimationStep& step : animation.steps) {
      change(step.startTransform);
      change(step.endTransform);
    }
  }
  *block = Record::ToTree(moved, Record::Blocks);
}

void Shift(Json& properties, Vector3 by) {
  EachPose(properties, [by](AnimationTransform& pose) { pose.localPosition = Vector3(pose.localPosition) + by; });
}

void Remeasure(Json& properties, const NewMeasure& measure) {
  EachPose(properties, [&](AnimationTransform& pose) {
    const auto now = measure.Pose({pose.localPosition, Quaternion::Euler(pose.localEulerAngles), pose.localScale});
    pose.localPosition = now.Position;
    pose.localScale = now.Scale;
  });
}

}  // namespace

void StartActivityAnimations(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<Keyframes>(Keyframes::Kind);
    AnimationsTab::Register();
    AnimationSystem::Boot();
    RegisterAnimationTrigger();
    PlacesInSettings::Shifting->Listen(Action<Json&, Vector3>(&Shift));
    PlacesInSettings::Remeasuring->Listen(Action<Json&, const NewMeasure&>(&Remeasure));
  });
}
