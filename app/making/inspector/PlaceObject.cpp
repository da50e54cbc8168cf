/*
 * Moves a thing to a new position and rotation and keeps its scale. Where the thing has an edit
 * target, the coroutine claims it, waits frame by frame until it can be written, then moves it and
 * records the step for undo. Without a target the pose is set at once and nothing is recorded.
 */
#include "app/making/inspector/PlaceObject.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;

Task<bool> PlaceObject(Ref<RuntimeMadeObject> object, Vector3 position, Quaternion rotation) {
  constexpr double Patience = 3;  // seconds
  if (!object) co_return false;
  Ref<QueltEditTarget> target(object->node().Get<QueltEditTarget>());
  if (!target) {
    object->node().SetLocalPose(position, rotation, object->node().localScale());
    co_return true;
  }
  target->Claim();
  // The target is looked at again after each frame, since it may go away during the wait.
  for (const double begun = Clock::RealTime();
       target && target->IsAlive() && !target->CanWrite() && Clock::RealTime() < begun + Patience;)
    co_await NextFrame();
  if (!target || !target->IsAlive() || !target->CanWrite()) {
    UI::QueltToasts::ShowKey("edit.authority.not_yours", UI::ToastKind::Warning);
    co_return false;
  }
  const EditPose before = EditTransformStep::Home(*target);
  target->MoveTo({position, rotation, before.Scale});
  // The pose is read back after the move, so that the step holds what the target took.
  std::vector<EditTransformStep> steps{{Ref<IEditTarget>(target.Get()), before, target->Pose()}};
  if (EditTransformCommand::IsWorthRecording(steps))
    QueltEditPresenter::Ensure().Session().Record(Make<EditTransformCommand>(std::move(steps)));
  co_return true;
}

}  // namespace Quelt::Creator
