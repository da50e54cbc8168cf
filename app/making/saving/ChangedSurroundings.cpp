/*
 * Compares the surroundings that stand in the room with the pose saved for them, and describes the
 * difference as an old record and a new transform. The result has no element where they were
 * removed, and there is no result where nothing changed or nothing can be told yet.
 */
#include "app/making/saving/ChangedSurroundings.h"

#include "app/making/saving/RoomBaseline.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SavedElements.h"

using Quelt::Editing::EditPose;

namespace {

using Figure = std::optional<std::string>;

Vector3 Read(const Figure& x, const Figure& y, const Figure& z, Vector3 otherwise = {}) {
  return {SavedElement::toFloat(x, otherwise.x), SavedElement::toFloat(y, otherwise.y),
          SavedElement::toFloat(z, otherwise.z)};
}

}  // namespace

std::optional<ChangedSurroundings> ChangedSurroundings::Of(const EnvironementTransform& saved) {
  if (saved.identifier.value_or("").empty()) return {};
  auto found = std::ranges::find_if(RuntimeMadeObject::All.Get(), [](const RuntimeMadeObject* element) {
    return element->isSceneEnvironment && !element->beingDeleted && element->objectData;
  });
  if (found == RuntimeMadeObject::All->end()) {
    // That no surroundings stand here is not enough; only the note left under Removed makes it a
    // removal.
    if (!QueltRemovedObjects::WasRemoved(Removed)) return {};
    ChangedSurroundings gone;
    TPDocument record;
    record.isUnityEnvironement = true;
    record.Titre = saved.identifier;
    gone.saved = std::make_shared<TPDocument>(std::move(record));
    return gone;
  }
  RuntimeMadeObject& element = **found;
  if (!RoomBaseline::Instance->Before(element)) return {};
  const EditPose now = QueltObjectRecord::AuthoredPose(element);
  // Position and rotation are read with zero to fall back on, the scale with its present value, so
  // that a missing scale doesn't look like a resize.
  const EditPose before{Read(saved.positionX, saved.positionY, saved.positionZ),
                        Quaternion::Euler(Read(saved.rotationX, saved.rotationY, saved.rotationZ)),
                        Read(saved.scaleX, saved.scaleY, saved.scaleZ, now.Scale)};
  if (!Quelt::Editing::TransformSyncPolicy().HasMoved(before, now)) return {};
  ChangedSurroundings changed;
  changed.element = element;
  changed.saved = QueltObjectRecord::Capture(element);
  // The record is the live one with just its pose put back, so nothing but the pose can differ
  // between the two.
  QueltObjectRecord::SetPose(*changed.saved, before);
  // An empty record that serves to turn the pose into the texts a transform is saved as.
  TPDocument texts;
  QueltObjectRecord::SetPose(texts, now);
  changed.now = {saved.identifier, texts.PositionX, texts.PositionY, texts.PositionZ, texts.ScaleX,
                 texts.ScaleY,     texts.ScaleZ,    texts.RotationX, texts.RotationY, texts.RotationZ};
  return changed;
}
