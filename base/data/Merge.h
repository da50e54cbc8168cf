#pragma once
#include <vector>

#include "base/data/Json.h"

// How several people change one document without undoing each other: what one of them changed is laid over what the
// others made of it. Objects merge member by member, lists whose entries have an "id" entry by entry. Every other value
// counts as one.
namespace Merge {

struct Step {
  enum Kind : uint8_t { Member, Entry, Order } kind = Member;
  std::string name;  // of the member, or the entry's id
  bool operator==(const Step&) const = default;
};
using Place = std::vector<Step>;

struct Change {
  Place place;
  Json before, after;   // null: there is none. Of an order: the ids of all entries
  std::string follows;  // the id of the entry before a new one
  bool AddsEntry() const { return place.back().kind == Step::Entry && before.is_null(); }
};

std::vector<Change> Between(const Json& before, const Json& after);
// `theirs` with what was changed from `before` to `after`. What they removed stays away. An entry that both have added
// under one id gets another, so that both stay.
Json Onto(Json theirs, const Json& before, Json after);

// Members that a newer program has written into a document stay in it when an older one writes it. `read`: all that was
// read; `known`: what this program made of it; `now`: what it writes.
void KeepUnknown(Json& now, const Json& known, const Json& read);

// ---- single changes
bool Reaches(const Json& tree, const Place& place);  // whether that which it is part of is there
const Json* Find(const Json& tree [[clang::lifetimebound]], const Place& place);
bool Holds(const Json& tree, const Place& place, const Json& value);
void Put(Json& tree, const Change& change);
void Rename(Change& newEntry);  // gives it another id

// A new id for an entry, like "role_k3f09zq2mt". None is ever given twice.
std::string NewId(std::string_view beginning);

}  // namespace Merge
