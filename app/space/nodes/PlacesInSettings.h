#pragma once
#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"
#include "base/data/Json.h"

// Features whose settings name places in the space move these as well when a thing is placed elsewhere, as a copy or
// from a template: its properties, and how far it goes.
struct PlacesInSettings {
  static inline PerRun<Event<Json&, Vector3>> Shifting;
};
