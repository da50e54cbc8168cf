#pragma once
#include "base/data/Json.h"

namespace Quelt::Interactables {

// Where people have carried things of the lab: kept with what is in them. The device that decides does it for the room.
struct LabPlaces {
  static Json Now();                   // by id; those that stand where their makers have put them are left out
  enum class Others { Stay, GoHome };  // what isn't named
  static void Restore(const Json& places, Others others);
  static void Boot();
};

}  // namespace Quelt::Interactables
