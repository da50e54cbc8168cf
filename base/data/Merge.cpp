/*
 * Finds what changed between two trees, applies single changes, and lays the changes between two
 * trees over a third that others have changed meanwhile. A place is a path of steps from the root:
 * into a member, to a list entry by its id, or to the order of a list. Lists are compared entry by
 * entry only if each entry has a text id of its own; other lists, and whatever lies too deep, are
 * replaced whole. A null stands for something missing throughout, so a change to null removes.
 * Between and Put work with lists of changes, while Onto merges directly, without making one for
 * each difference.
 */
#include "base/data/Merge.h"

#include <deque>
#include <list>
#include <unordered_map>
#include <unordered_set>

#include "base/Random.h"

namespace {

using Merge::Change;
using Merge::Place;
using Merge::Step;

// What lies deeper counts as one value: each level compares all that is below it.
constexpr size_t Deepest = 50;

// Null if the entry is no object, has no id, or has one that isn't a text. The pointer leads into
// the entry and ends with it.
const std::string* IdOf(const Json& entry) {
  if (!entry.is_object()) return nullptr;
  const auto found = entry.find("id");
  return found == entry.end() ? nullptr : found->get_ptr<const std::string*>();
}

using Entries = std::unordered_map<std::string_view, const Json*>;

// False where it isn't a list of entries with ids of their own.
bool ReadEntries(const Json& list, Entries& entries) {
  // An empty list passes. The map holds views and pointers into the list, which must stay
  // unchanged as long as the map is used; after a false it may be partly filled.
  if (!list.is_array()) return false;
  entries.reserve(list.size());
  for (const Json& entry : list) {
    const std::string* id = IdOf(entry);
    if (!id || id->empty() || !entries.emplace(*id, &entry).second) return false;
  }
  return true;
}

// Only for lists that ReadEntries has accepted, as each id is dereferenced unchecked.
Json Ids(const Json& list) {
  Json ids = Json::array();
  for (const Json& entry : list) ids.push_back(*IdOf(entry));
  return ids;
}

// The members of an object by name. Trees look through theirs one after the other, which takes long in large ones.
class Members {
 public:
  explicit Members(const Json& object) : object_(object) {
    constexpr size_t Few = 16;
    // An empty map is also the sign that the object is small and is searched directly.
    if (object.size() <= Few) return;
    byName_.reserve(object.size());
    for (const auto& [name, value] : object.get_ref<const Json::object_t&>()) byName_.emplace(name, &value);
  }
  const Json& operator[](std::string_view name) const {  // a null if missing
    static const Json None;
    if (byName_.empty()) return PartOf(object_, name);
    const auto found = byName_.find(name);
    return found == byName_.end() ? None : *found->second;
  }
  // Tells a member that is null from a missing one, which the operator above doesn't.
  bool Has(std::string_view name) const { return byName_.empty() ? object_.contains(name) : byName_.contains(name); }

 private:
  const Json& object_;
  std::unordered_map<std::string_view, const Json*> byName_;
};

Json::iterator FindEntry(Json& list, std::string_view id) {
  return std::ranges::find_if(list, [&](const Json& entry) {
    const std::string* own = IdOf(entry);
    return own && *own == id;
  });
}

Place Inside(const Place& place, Step::Kind kind, std::string name) {
  Place inner;
  // Reserved before the copy, so that the path and its new step need one allocation.
  inner.reserve(place.size() + 1);
  inner = place;
  inner.push_back({kind, std::move(name)});
  return inner;
}

class Differences {
 public:
  std::vector<Change> all;

  // Of what is known to differ: comparing whole trees again at each level would take most of the time.
  void Compare(const Place& place, const Json& before, const Json& after) {
    const bool isDeep = place.size() >= Deepest;
    if (!isDeep && before.is_object() && after.is_object()) return CompareMembers(place, before, after);
    // A list at the root counts as one value: with an empty place it isn't split into entries.
    if (!isDeep && before.is_array() && after.is_array() && !place.empty() && CompareEntries(place, before, after))
      return;
    all.push_back({place, before, after, {}});
  }

 private:
  void CompareMembers(const Place& place, const Json& before, const Json& after) {
    const Members old(before), now(after);
    for (const auto& [name, value] : before.items()) {
      // A removed member reads as null from now, so it is reported as a change to null; one that
      // was null before and is missing after gives nothing.
      if (value != now[name]) Compare(Inside(place, Step::Member, name), value, now[name]);
    }
    for (const auto& [name, value] : after.items()) {
      if (!value.is_null() && !old.Has(name)) Compare(Inside(place, Step::Member, name), Json(), value);
    }
  }

  bool CompareEntries(const Place& place, const Json& before, const Json& after) {
    Entries old, now;
    if (!ReadEntries(before, old) || !ReadEntries(after, now)) return false;
    // The ids that are in both lists, in their old order.
    std::vector<std::string_view> stayed;
    for (const Json& entry : before) {
      const std::string& id = *IdOf(entry);
      const auto found = now.find(id);
      if (found == now.end()) {
        all.push_back({Inside(place, Step::Entry, id), entry, {}, {}});
        continue;
      }
      stayed.emplace_back(id);
      if (entry != *found->second) Compare(Inside(place, Step::Entry, id), entry, *found->second);
    }
    size_t at = 0;
    bool moved = false;
    // The id just before the current one in the new list, empty for the first: a new entry is
    // placed by it.
    std::string_view last;
    for (const Json& entry : after) {
      const std::string& id = *IdOf(entry);
      // Entries that stayed should come in the old order among themselves. From a b c to a x c
      // only b is removed and x added; from a b c to c a the first one that stayed is c where a
      // was due, so the order changed.
      if (old.contains(id))
        moved = moved || stayed[at++] != id;
      else
        all.push_back({Inside(place, Step::Entry, id), {}, entry, std::string(last)});
      last = id;
    }
    // Comes last, after the additions, so that whoever applies the changes in turn has all entries
    // there to sort.
    if (moved) all.push_back({Inside(place, Step::Order, ""), Ids(before), Ids(after), {}});
    return true;
  }
};

const Json* Step_(const Json& tree, const Step& step) {
  if (step.kind == Step::Member) {
    const auto found = tree.is_object() ? tree.find(step.name) : tree.end();
    return found == tree.end() ? nullptr : &*found;
  }
  if (!tree.is_array()) return nullptr;
  // An order belongs to the list itself, so this step stays where it is.
  if (step.kind == Step::Order) return &tree;
  // The cast only lets both kinds of access share FindEntry; nothing is written.
  const auto found = FindEntry(const_cast<Json&>(tree), step.name);
  return found == tree.end() ? nullptr : &*found;
}

// Takes the first steps of the place, so that callers can stop at the parent. Null as soon as one
// leads nowhere.
const Json* Walk(const Json& tree, const Place& place, size_t steps) {
  const Json* at = &tree;
  for (size_t i = 0; i < steps && at; ++i) at = Step_(*at, place[i]);
  return at;
}

// The entries that the order names take its places among themselves; those that it doesn't know stay where they are.
template <class F>
void EachPlaced(const Json& list, const Json& order, F visit) {
  std::unordered_map<std::string_view, size_t> places;
  // If an id is named twice, its first place counts. The order must consist of texts, or get_ref
  // throws.
  for (const Json& id : order) places.emplace(id.get_ref<const std::string&>(), places.size());
  for (size_t i = 0; i < list.size(); ++i) {
    const std::string* id = IdOf(list[i]);
    const auto found = id ? places.find(*id) : places.end();
    if (found != places.end()) visit(i, found->second);
  }
}

bool InOrder(const Json& list, const Json& order) {
  bool good = true;
  size_t last = 0;
  EachPlaced(list, order, [&](size_t, size_t place) {
    // Only entries that both know are compared, so missing or additional ones don't spoil the
    // order.
    good = good && place >= last;
    last = place;
  });
  return good;
}

// Sorts the known entries and puts them back into the slots they held together: a x b c with the
// order c b a has the slots 0, 2 and 3 and becomes c x b a.
void PutInOrder(Json& list, const Json& order) {
  std::vector<size_t> slots;
  std::vector<std::pair<size_t, Json>> entries;
  EachPlaced(list, order, [&](size_t slot, size_t place) {
    slots.push_back(slot);
    entries.emplace_back(place, list[slot]);
  });
  std::ranges::stable_sort(entries, {}, [](const auto& entry) { return entry.first; });
  for (size_t i = 0; i < slots.size(); ++i) list[slots[i]] = std::move(entries[i].second);
}

// Lays what was changed over what others made of the same tree. Each object and list is gone through once, however much
// was changed in it: anybody may send large ones.
class Layer {
 public:
  // Of values that differ.
  static void Lay(Json& theirs, const Json& before, const Json& after, size_t depth) {
    const bool isObject = before.is_object() && after.is_object();
    Entries old, now;
    if (depth >= Deepest || (!isObject && !(ReadEntries(before, old) && ReadEntries(after, now)))) {
      // What can't be merged inside is taken whole, and the later change wins over what others
      // made of it.
      theirs = after;
      return;
    }
    // Stored records leave out members that have their usual value, or keep them in a shorter way. A change inside such
    // a member needs it.
    if (theirs.type() != before.type()) {
      // The place mustn't be empty, or a list would be compared as one value.
      Differences inside;
      inside.Compare({{Step::Member, ""}}, before, after);
      if (inside.all.empty()) return;  // a null and a missing member are the same
      // Starts again from the old value, so that the change below finds the members or entries it
      // belongs to.
      theirs = before;
    }
    if (isObject)
      LayMembers(theirs, before, after, depth);
    else
      LayEntries(theirs, before, after, old, now, depth);
  }

  static void LayMembers(Json& theirs, const Json& before, const Json& after, size_t depth) {
    const Members old(before), now(after);
    auto& members = theirs.get_ref<Json::object_t&>();
    std::unordered_map<std::string_view, Json*> there;
    for (auto& [name, value] : members) there.emplace(name, &value);
    // A deque, since its elements stay put while it grows: there holds pointers and names into it.
    // New members can't go into members yet, as that could move the ones already pointed to.
    std::deque<std::pair<std::string, Json>> added;
    const auto change = [&](const std::string& name, const Json& from, const Json& to) {
      auto found = there.find(name);
      if (found == there.end()) {
        auto& [newName, value] = added.emplace_back(name, Json());
        found = there.emplace(newName, &value).first;
      }
      Lay(*found->second, from, to, depth + 1);
    };
    std::unordered_set<std::string_view> gone;
    for (const auto& [name, value] : before.items()) {
      const Json& then = now[name];
      if (value == then) continue;
      // A removal wins, even if others have changed the member meanwhile.
      if (then.is_null())
        gone.insert(name);
      else
        change(name, value, then);
    }
    for (const auto& [name, value] : after.items()) {
      if (!value.is_null() && !old.Has(name)) change(name, Json(), value);
    }
    // Only after all changes, because this makes the pointers in there invalid. One pass copies
    // what stays, where erasing one by one would shift the rest each time.
    if (!gone.empty()) {
      Json::object_t stayed;
      stayed.reserve(members.size());
      for (auto& [name, value] : members) {
        if (!gone.contains(name)) AddMember(stayed, name) = std::move(value);
      }
      members = std::move(stayed);
    }
    for (auto& [name, value] : added) {
      // A slot is still null if Lay found nothing to change in it.
      if (!value.is_null()) AddMember(members, std::move(name)) = std::move(value);
    }
  }

 private:
  static void LayEntries(Json& theirs, const Json& before, const Json& after, const Entries& old, const Entries& now,
                         size_t depth) {
    // A linked list keeps its iterators valid while entries are added and removed around them, so
    // places can lead to each entry directly.
    std::list<Json> list;
    std::unordered_map<std::string, std::list<Json>::iterator> places;
    const auto insert = [&](std::list<Json>::iterator at, Json entry) {
      const auto added = list.insert(at, std::move(entry));
      if (const std::string* id = IdOf(*added)) places.emplace(*id, added);
    };
    for (Json& entry : theirs) insert(list.end(), std::move(entry));
    bool moved = false;
    std::vector<std::string_view> stayed;
    for (const Json& entry : before) {
      const std::string& id = *IdOf(entry);
      const auto then = now.find(id);
      if (then != now.end()) stayed.emplace_back(id);
      const auto there = places.find(id);
      if (there == places.end()) continue;  // somebody has removed it, and it stays away
      if (then == now.end()) {
        // Removed here means removed, even if others have changed the entry.
        list.erase(there->second);
        places.erase(there);
      } else if (entry != *then->second) {
        // An entry with an id is an object on all sides, so its members can be laid without
        // another look at the types.
        LayMembers(*there->second, entry, *then->second, depth + 1);
      }
    }
    size_t at = 0;
    std::string last;
    for (const Json& entry : after) {
      const std::string id = *IdOf(entry), follows = std::exchange(last, id);
      if (old.contains(id)) {
        moved = moved || stayed[at++] != id;
        continue;
      }
      Change addition{{{Step::Entry, id}}, {}, entry, {}};
      // Others have added an entry under this id too: an equal one is enough, a different one
      // stays, and the new one gets another id.
      if (const auto there = places.find(id); there != places.end()) {
        if (*there->second == entry) continue;
        Merge::Rename(addition);
      }
      const auto previous = places.find(follows);
      // Goes right after the entry it followed, or to the end if that is gone: with a b z from
      // others and a x b here, the result is a x b z.
      insert(follows.empty()            ? list.begin()
             : previous == places.end() ? list.end()
                                        : std::next(previous->second),
             std::move(addition.after));
    }
    theirs = Json::array();
    theirs.get_ref<Json::array_t&>().assign(std::move_iterator(list.begin()), std::move_iterator(list.end()));
    // Without a move here, the order that others chose stays.
    if (moved) PutInOrder(theirs, Ids(after));
  }
};

}  // namespace

std::vector<Change> Merge::Between(const Json& before, const Json& after) {
  // Equal trees give no changes; Compare expects a difference.
  Differences differences;
  if (before != after) differences.Compare({}, before, after);
  return std::move(differences.all);
}

const Json* Merge::Find(const Json& tree, const Place& place) { return Walk(tree, place, place.size()); }

// Whether Put would find a parent of the right sort for the last step. The member or entry itself
// may be missing.
bool Merge::Reaches(const Json& tree, const Place& place) {
  const Json* parent = place.empty() ? &tree : Walk(tree, place, place.size() - 1);
  return parent && (place.empty() || (place.back().kind == Step::Member ? parent->is_object() : parent->is_array()));
}

bool Merge::Holds(const Json& tree, const Place& place, const Json& value) {
  const Json* there = Find(tree, place);
  // Missing fits a change to null, so a removal that is already done counts as held.
  if (!there) return value.is_null();
  return !place.empty() && place.back().kind == Step::Order ? InOrder(*there, value) : *there == value;
}

// Does nothing if the way to the parent is gone. An entry that exists is replaced whole and not
// merged.
void Merge::Put(Json& tree, const Change& change) {
  if (change.place.empty()) {
    tree = change.after;
    return;
  }
  if (!Reaches(tree, change.place)) return;
  Json& parent = const_cast<Json&>(*Walk(tree, change.place, change.place.size() - 1));
  const Step& last = change.place.back();
  if (last.kind == Step::Order) return PutInOrder(parent, change.after);
  if (last.kind == Step::Member) {
    if (change.after.is_null())
      parent.erase(last.name);
    else
      parent[last.name] = change.after;
    return;
  }
  const auto found = FindEntry(parent, last.name);
  if (change.after.is_null()) {
    if (found != parent.end()) parent.erase(found);
  } else if (found != parent.end()) {
    *found = change.after;
  } else {
    // Without the entry it should follow, the new one goes to the end.
    const auto before = FindEntry(parent, change.follows);
    parent.insert(change.follows.empty()   ? parent.begin()
                  : before == parent.end() ? before
                                           : std::next(before),
                  change.after);
  }
}

void Merge::Rename(Change& newEntry) {
  std::string& id = newEntry.place.back().name;
  // Keeps what stands before the first underscore: card_7x becomes card_ with ten new signs, and
  // so does a plain card.
  id = NewId(id.substr(0, id.find('_')) + "_");
  // The entry and its place must name the same id, or a later search by the place would miss it.
  newEntry.after["id"] = id;
}

// Puts back what was read but isn't in known. With a, b and x read, a and b known, and only a left
// now, x returns while b stays removed, since its absence is a decision. Lists are followed by id,
// and their new or removed entries are left alone.
void Merge::KeepUnknown(Json& now, const Json& known, const Json& read) {
  if (now.is_object() && known.is_object() && read.is_object()) {
    for (const auto& [name, value] : read.items()) {
      const auto mine = now.find(name);
      const auto mean = known.find(name);
      if (mean == known.end()) {
        if (mine == now.end()) now[name] = value;
      } else if (mine != now.end()) {
        KeepUnknown(*mine, *mean, value);
      }
    }
    return;
  }
  Entries before, all;
  if (!now.is_array() || !ReadEntries(known, before) || !ReadEntries(read, all)) return;
  for (Json& entry : now) {
    const std::string* id = IdOf(entry);
    if (id && before.contains(*id) && all.contains(*id)) KeepUnknown(entry, *before[*id], *all[*id]);
  }
}

// Objects are merged member by member. If before or after is something else, after is taken whole;
// if only theirs is, it comes back unchanged.
Json Merge::Onto(Json theirs, const Json& before, Json after) {
  if (theirs == before) return after;  // mostly: nobody else is at work on it
  if (before == after) return theirs;
  if (!before.is_object() || !after.is_object()) return after;
  if (theirs.is_object()) Layer::LayMembers(theirs, before, after, 0);
  return theirs;
}

std::string Merge::NewId(std::string_view beginning) {
  constexpr std::string_view Signs = "0123456789abcdefghjkmnpqrstvwxyz";
  std::string id(beginning);
  // There are 32 signs, which divide 256 evenly, so each is equally likely for an even byte;
  // another number of signs could favour the first ones. Ten signs make 50 bits.
  for (const char byte : Secure::Bytes(10)) id += Signs[static_cast<uint8_t>(byte) % Signs.size()];
  return id;
}
