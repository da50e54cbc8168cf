#pragma once
#include "base/data/Json.h"

// Takes back a change to a saved record member by member: only what still is as the change left it. A place, a turn or
// a size is one thing, though it is kept as three members.
namespace FieldUndo {

// Of two records only what tells them apart, and what belongs to it: as much as it takes to take the change back.
std::pair<Json, Json> Difference(const Json& before, const Json& after);
// `now` with that put back to what it was `before`.
Json TakenBack(const Json& now, const Json& before, const Json& after);
// Nobody has changed a new record since.
bool IsAsLeft(const Json& now, const Json& after);

}  // namespace FieldUndo
