#pragma once
#include "app/making/templates/NewActivity.h"

namespace Quelt::Creator {

// Makes a ready-made activity from its plan in `assets/activities`: what stands where, what is said, asked and counted.
// Ids that begin with "x_" are those of the plan; each activity that is made gets ids of its own.
//
//   things    each stands `at` so many metres ahead and to the right of the person, and `by` so many from there; see
//             ActivityFloor. `thing` is a model of the catalogue, `shape` one of the toolbox, `kind` only a record.
//   scripts   [type, {values}, [blocks inside], ...]. A value can be such a block as well.
struct ActivityPlan {
  static Task<bool> Make(Own<NewActivity> activity, std::string id);  // false: it can't be made
  static Json Read(std::string_view id);
  static void PutThings(NewActivity& activity, const Json& plan);
};

}  // namespace Quelt::Creator
