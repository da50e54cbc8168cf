/*
 * Registers ElementPhysics for the element templates and corrects a stored hull when an element is
 * measured anew.
 */
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "app/space/physics/ElementPhysics.h"
#include "engine/scene/Program.h"

namespace {

// The shape that people bump into stays where its makers have drawn it.
void Remeasure(Json& properties, const NewMeasure& measure) {
  const std::string text = QueltBlob::Write(properties);
  QueltElementProps props = QueltElementProps::Read(text);
  // Returns before anything is written, so properties without a sized hull stay untouched.
  if (props.hull.empty() || !props.HullSized()) return;
  const Vector3 centre = measure.Point({props.hullCx, props.hullCy, props.hullCz});
  props.hullCx = centre.x;
  props.hullCy = centre.y;
  props.hullCz = centre.z;
  // Dividing cancels the growth: with grows at 2, a side of 3 is stored as 1.5, which comes out as
  // 3 again once scaled.
  for (float* side : {&props.hullSx, &props.hullSy, &props.hullSz}) *side /= measure.grows;
  properties = QueltBlob::Parse(QueltBlob::KeepExtras(text, props.Write()));
}

}  // namespace

void StartSpacePhysics(Start& start) {
  start.Loaded([] {
    ElementTemplates::AddToAll<ElementPhysics>();
    PlacesInSettings::Remeasuring->Listen(Action<Json&, const NewMeasure&>(&Remeasure));
  });
}
