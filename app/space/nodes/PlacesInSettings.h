#pragma once
#include "app/network/poses/EditPose.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/data/Json.h"

// A thing's place is where people see it. How numbers say that depends on the thing: they tell where its own point is,
// and how large its own measure. With another model or another pivot these are new. Then its pose changes so that it is
// seen where it was, and so does all that its settings say of places: `QueltObjectRecord::Remeasure`.
struct NewMeasure {
  Vector3 moves;         // the own point, in the old measure
  float grows = 1;       // the measure
  Vector3 around = One;  // the size of what the thing hangs under

  Quelt::Editing::EditPose Pose(const Quelt::Editing::EditPose& old) const {
    return {old.Position + old.Rotation * (moves * old.Scale * around), old.Rotation, old.Scale * grows};
  }
  Vector3 Point(Vector3 old) const { return (old - moves) / grows; }
};

struct PlacesInSettings {
  // Features whose settings name places in the space move these as well when a thing is placed elsewhere, as a copy or
  // from a template: its properties, and how far it goes.
  static inline PerRun<Event<Json&, Vector3>> Shifting;
  // Those whose settings name poses of the thing, or points in its own measure.
  static inline PerRun<Event<Json&, const NewMeasure&>> Remeasuring;
};
