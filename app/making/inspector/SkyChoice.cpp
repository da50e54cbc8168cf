/*
 * Switches pictures and films between hanging flat, surrounding people and being the sky, and
 * takes down the skies that a new one replaces. Show gives the objects their mode through Wear,
 * removes other skies through TakeOthersDown and records both as one entry; TakeDown removes skies
 * without a successor, and HookUp does the replacing for a sky that is placed as one. The recorder
 * is kept quiet while objects change, because the undo commands are put together here by hand.
 */
#include "app/making/inspector/SkyChoice.h"

#include "app/making/editing/EditHistory.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/together/EditTogether.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/QueltSurround.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using namespace Quelt::Editing;

namespace {

// The skies that this one replaces, each as it can be brought back.
std::vector<QueltKeptObject> TakeOthersDown(const RuntimeMadeObject* sky) {
  // Passing null spares none of the skies, which is how TakeDown uses it.
  std::vector<QueltKeptObject> kept;
  for (const QueltSurround* other : QueltSurround::Skies()) {
    RuntimeMadeObject* element = other->element();
    if (!element || element == sky || element->beingDeleted) continue;
    // The kept copy has to be made before Remove, while the element is still there to be read.
    if (auto one = QueltKeptObject::Of(*element)) kept.push_back(std::move(*one));
    QueltKeptObject::Remove(*element);
  }
  return kept;
}

// A ball has the scale for its width in metres, pictures mostly a hundredth of it.
float ScaleFor(const RuntimeMadeObject& object, bool ball) {
  constexpr float Around = 1, Hung = 1.6f;  // metres
  if (ball) return Around;
  // Measures in the object's own space, so its present scale has no part in the result and
  // switching back and forth doesn't add up.
  const Matrix4 inside = object.node().world().Inverse();
  Bounds box;
  // The panorama ball and parts that belong to other objects would falsify the size of the
  // picture.
  for (const Renderer* part : object.node().AllBelow<Renderer>()) {
    if (!part->mesh() || part->node().name == "QueltPanorama" || !RuntimeMadeObject::Holds(object.node(), *part))
      continue;
    const Matrix4 place = inside * part->node().world();
    for (const Vector3& corner : {part->mesh()->bounds.min, part->mesh()->bounds.max}) box.Add(place.Point(corner));
  }
  // A picture 160 units wide and 90 high gets 1.6 / 160 = 0.01, which makes its longer side 1.6
  // metres. The floor of 0.01 prevents a division by zero when there is nothing to measure.
  const Vector3 size = box.size();
  return Hung / std::max({size.x, size.y, size.z, 0.01f});
}

Own<IEditCommand> Deleted(std::vector<QueltKeptObject> kept) {
  return Make<QueltExistenceCommand>(QueltExistenceCommand::Did::Deleted, std::move(kept));
}

void Wear(RuntimeMadeObject& object, const std::string& mode) {
  QueltElementProps props = QueltElementProps::Read(object.CurrentProps());
  // Has to be read before the mode changes, to tell later whether the object went from ball to
  // flat or back.
  const bool wasBall = props.IsSphere();
  props.mode = mode;
  object.SetElementProps(props.Write());
  // Has to come before ScaleFor, which measures the parts as they are after the new mode was
  // applied.
  QueltElementTraits::Apply(object.node(), object.CurrentProps());
  auto* target = object.node().Get<QueltEditTarget>();
  // A change that keeps the object a ball, or keeps it flat, leaves its scale alone, including one
  // that people gave it.
  if (!target || wasBall == props.IsSphere()) return;
  // Position and rotation stay those of its home; the scale alone is replaced, by the same factor
  // on each axis.
  const EditPose home = EditTransformStep::Home(*target);
  EditTransformStep::Put(*target, {home.Position, home.Rotation, One * ScaleFor(object, props.IsSphere())});
}

}  // namespace

void SkyChoice::Show(std::vector<RuntimeMadeObject*> objects, const std::string& mode) {
  const bool sky = mode == "sky";
  if (sky && objects.size() > 1) objects.resize(1);
  // Comes after the cut to one object: if the first is the sky already, nothing happens, even with
  // others behind it.
  std::erase_if(
      objects, [&](const RuntimeMadeObject* one) { return QueltElementProps::Read(one->CurrentProps()).mode == mode; });
  if (objects.empty()) return;
  std::vector<Own<IEditCommand>> done;
  {
    const QueltEditRecorder::Quietly oneEntry;
    std::vector<QueltRecordStep> steps;
    for (RuntimeMadeObject* one : objects) {
      // Captured before Wear changes the mode and scale; the second capture below holds the
      // result. Without this one there is nothing to go back to, so no step is made.
      const std::shared_ptr<IQueltRecord> before = QueltObjectRecord::Capture(*one);
      Wear(*one, mode);
      if (before)
        steps.push_back({one->objectApiID, Ref<RuntimeMadeObject>(*one), before, QueltObjectRecord::Capture(*one)});
    }
    if (!steps.empty()) done.push_back(Make<QueltRecordCommand>(std::move(steps), true));
    if (std::vector<QueltKeptObject> others = sky ? TakeOthersDown(objects[0]) : std::vector<QueltKeptObject>();
        !others.empty())
      done.push_back(Deleted(std::move(others)));
  }
  EditSession& session = QueltEditPresenter::Ensure().Session();
  if (!done.empty()) session.Record(Make<EditTogether>(std::move(done), EditTogether::StaleWith::First));
  // Selected again, they are framed as they look now.
  const EditSession::Selected selected = session.Selections();
  // `selected` is a copy, so it survives this. Toggling adds the targets back in their old order,
  // which keeps the same one last; skies taken down above no longer live and are left out.
  session.Deselect();
  for (const Ref<IEditTarget>& one : selected) {
    if (IEditTarget::Lives(one)) session.ToggleSelect(one.Get(), Clock::RealTime());
  }
}

void SkyChoice::TakeDown() {
  std::vector<QueltKeptObject> all;
  {
    const QueltEditRecorder::Quietly oneEntry;
    all = TakeOthersDown(nullptr);
  }
  if (!all.empty()) QueltEditPresenter::Ensure().Session().Record(Deleted(std::move(all)));
}

// One undo takes the new one away and brings the others back.
void SkyChoice::HookUp() {
  RuntimeMadeObject::Placed->Listen([](RuntimeMadeObject& placed) {
    // The mode is part of the properties, so the check waits until those of the placed object are
    // known.
    placed.WhenKnown({&placed, [&placed] {
                        if (!QueltElementProps::Read(placed.CurrentProps()).IsSky()) return;
                        // Has to be asked before the guard on the next line, which makes the
                        // recorder quiet itself. If it was quiet before, the other skies still go,
                        // but without an entry.
                        const bool records = !QueltEditRecorder::IsQuiet();
                        const QueltEditRecorder::Quietly oneEntry;
                        std::vector<QueltKeptObject> others = TakeOthersDown(&placed);
                        if (records && !others.empty()) QueltEditRecorder::Together().Add(Deleted(std::move(others)));
                      }});
  });
}

}  // namespace Quelt::Creator
