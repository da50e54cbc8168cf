/*
 * Brings together two edits of the same tree: Between lists what one side changed, and Onto puts
 * these changes on the other side's tree. A change carries the path to its place and the values
 * before and after, where null stands for missing. Lists are matched entry by entry if all their
 * entries have ids of their own, and otherwise replaced whole. Changes must be put in the order in
 * which they are listed, as an added entry may follow another added one. Where both sides changed
 * the same value, the change being put wins.
 */
#include "base/Merge.h"

#include <unordered_map>

#include "base/Random.h"

namespace {

using Merge::Change;
using Merge::Place;
using Merge::Step;

const std::string* IdOf(const Json& entry) {
  if (!entry.is_object()) return nullptr;
  const auto found = entry.find("id");
  // get_ptr gives null for an id that isn't a string, so callers have a single case to check.
  return found == entry.end() ? nullptr : found->get_ptr<const std::string*>();
}

using Entries = std::unordered_map<std::string_view, const Json*>;

// False where it isn't a list of entries with ids of their own.
bool ReadEntries(const Json& list, Entries& entries) {
  if (!list.is_array()) return false;
  entries.reserve(list.size());
  for (const Json& entry : list) {
    const std::string* id = IdOf(entry);
    // An empty id is refused because an empty `follows` means the beginning of the list; a double
    // one, because a step could mean either entry.
    if (!id || id->empty() || !entries.emplace(*id, &entry).second) return false;
  }
  return true;
}

Json::iterator FindEntry(Json& list, std::string_view id) {
  return std::ranges::find_if(list, [&](const Json& entry) {
    const std::string* own = IdOf(entry);
    return own && *own == id;
  });
}

Place Inside(const Place& place, Step::Kind kind, std::string name) {
  Place inner;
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
    if (before.is_object() && after.is_object()) return CompareMembers(place, before, after);
    // A list at the root is not compared by entries: there the whole value is the change.
    if (before.is_array() && after.is_array() && !place.empty() && CompareEntries(place, before, after)) return;
    all.push_back({place, before, after, {}});
  }

 private:
  void CompareMembers(const Place& place, const Json& before, const Json& after) {
    for (const auto& [name, value] : before.items()) {
      const Json& now = PartOf(after, name);
      if (value != now) Compare(Inside(place, Step::Member, name), value, now);
    }
    for (const auto& [name, value] : after.items()) {
      // Null counts as missing here, just as putting null removes a member.
      if (!before.contains(name) && !value.is_null()) Compare(Inside(place, Step::Member, name), Json(), value);
    }
  }

  bool CompareEntries(const Place& place, const Json& before, const Json& after) {
    Entries old, now;
    if (!ReadEntries(before, old) || !ReadEntries(after, now)) return false;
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
    // `stayed` has the ids found in both lists, in the old order, and the new list must meet them
    // in that order unless something moved. Old a, b, c and new c, a, d: `stayed` is a, c, but c
    // comes first, so the order changed, and d follows a.
    size_t at = 0;
    bool moved = false;
    std::string_view last;
    for (const Json& entry : after) {
      const std::string& id = *IdOf(entry);
      if (old.contains(id))
        moved = moved || stayed[at++] != id;
      else
        all.push_back({Inside(place, Step::Entry, id), {}, entry, std::string(last)});
      last = id;
    }
    // Comes last, so that the added entries are there when the order is put.
    if (moved) all.push_back({Inside(place, Step::Order, ""), Ids(before), Ids(after), {}});
    return true;
  }

  static Json Ids(const Json& list) {
    Json ids = Json::array();
    for (const Json& entry : list) ids.push_back(*IdOf(entry));
    return ids;
  }
};

const Json* Step_(const Json& tree, const Step& step) {
  if (step.kind == Step::Member) {
    const auto found = tree.is_object() ? tree.find(step.name) : tree.end();
    return found == tree.end() ? nullptr : &*found;
  }
  if (!tree.is_array()) return nullptr;
  if (step.kind == Step::Order) return &tree;
  const auto found = FindEntry(const_cast<Json&>(tree), step.name);
  return found == tree.end() ? nullptr : &*found;
}

const Json* Walk(const Json& tree, const Place& place, size_t steps) {
  const Json* at = &tree;
  for (size_t i = 0; i < steps && at; ++i) at = Step_(*at, place[i]);
  return at;
}

// The entries that the order names take its places among themselves; those that it doesn't know stay where they are.
template <class F>
void EachPlaced(const Json& list, const Json& order, F visit) {
  std::unordered_map<std::string_view, size_t> places;
  // Numbers the ids 0, 1, 2. The keys are views into `order`, which must stay unchanged meanwhile.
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
  // Entries that are missing or unknown don't count: c, x, a is in the order c, b, a.
  EachPlaced(list, order, [&](size_t, size_t place) {
    good = good && place >= last;
    last = place;
  });
  return good;
}

void PutInOrder(Json& list, const Json& order) {
  std::vector<size_t> slots;
  std::vector<std::pair<size_t, Json>> entries;
  // Gathers before it writes, as EachPlaced is still reading the list. With a, x, b, c and the
  // order c, a, b the slots are 0, 2, 3, and the result is c, x, a, b.
  EachPlaced(list, order, [&](size_t slot, size_t place) {
    slots.push_back(slot);
    entries.emplace_back(place, list[slot]);
  });
  std::ranges::stable_sort(entries, {}, [](const auto& entry) { return entry.first; });
  for (size_t i = 0; i < slots.size(); ++i) list[slots[i]] = std::move(entries[i].second);
}

// Stored records leave out members that have their usual value. A change inside such a member needs it, so add it. A
// missing entry of a list was removed by somebody, and stays away.
void Complete(Json& tree, const Json& usual, const Place& place) {
  Json* at = &tree;
  const Json* known = &usual;
  // Stops short of the last step, which Put writes. A change of b within a, in a tree without a,
  // first brings in the whole usual a, so that its other members aren't lost.
  for (size_t i = 0; i + 1 < place.size(); ++i) {
    const Step& step = place[i];
    if (step.kind == Step::Member) {
      if (!at->is_object() || !known->is_object() || !known->contains(step.name)) return;
      known = &(*known)[step.name];
      // Adds a null member where there is none, which the test below then fills.
      Json& member = (*at)[step.name];
      const bool holds = known->is_object() || known->is_array();  // not so where it is kept in a shorter way
      if (member.is_null() || (holds && member.type() != known->type())) member = *known;
      at = &member;
    } else {
      if (!at->is_array() || !known->is_array()) return;
      const auto there = FindEntry(*at, step.name), same = FindEntry(const_cast<Json&>(*known), step.name);
      if (there == at->end() || same == known->end()) return;
      at = &*there;
      known = &*same;
    }
  }
}

}  // namespace

std::vector<Change> Merge::Between(const Json& before, const Json& after) {
  Differences differences;
  // Compare takes for granted that the two differ: equal numbers would be listed as a change.
  if (before != after) differences.Compare({}, before, after);
  return std::move(differences.all);
}

const Json* Merge::Find(const Json& tree, const Place& place) { return Walk(tree, place, place.size()); }

bool Merge::Reaches(const Json& tree, const Place& place) {
  const Json* parent = place.empty() ? &tree : Walk(tree, place, place.size() - 1);
  // A member needs an object around it, an entry or an order a list; Put relies on this before it
  // writes.
  return parent && (place.empty() || (place.back().kind == Step::Member ? parent->is_object() : parent->is_array()));
}

bool Merge::Holds(const Json& tree, const Place& place, const Json& value) {
  const Json* there = Find(tree, place);
  // So a removal holds once the value is gone.
  if (!there) return value.is_null();
  return !place.empty() && place.back().kind == Step::Order ? InOrder(*there, value) : *there == value;
}

void Merge::Put(Json& tree, const Change& change) {
  if (change.place.empty()) {
    tree = change.after;
    return;
  }
  // Where the surroundings are gone, the change is dropped without a word.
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
    // If the neighbour is gone, the new entry goes to the end. A new b that follows a, put into a,
    // c, gives a, b, c.
    const auto before = FindEntry(parent, change.follows);
    parent.insert(change.follows.empty()   ? parent.begin()
                  : before == parent.end() ? before
                                           : std::next(before),
                  change.after);
  }
}

void Merge::Rename(Change& newEntry) {
  std::string& id = newEntry.place.back().name;
  // Keeps what stands before the first underscore: "wall_1" becomes "wall_" and new signs. Without
  // an underscore the whole id stays in front.
  id = NewId(id.substr(0, id.find('_')) + "_");
  // The id stands in the path and in the entry, and both must agree.
  newEntry.after["id"] = id;
}

Json Merge::Onto(const Json& theirs, const Json& before, Json after) {
  if (theirs == before) return after;  // mostly: nobody else is at work on it
  Json both = theirs;
  for (Change& change : Between(before, after)) {
    // Comes before Find and Put, as both need the members on the way to be there.
    Complete(both, before, change.place);
    if (change.AddsEntry()) {
      const Json* there = Find(both, change.place);
      // Both sides added the same entry, and once is enough. If the contents differ, the one being
      // put takes a new id and both stay.
      if (there && *there == change.after) continue;
      if (there) Rename(change);
    }
    Put(both, change);
  }
  return both;
}

std::string Merge::NewId(std::string_view beginning) {
  constexpr std::string_view Signs = "0123456789abcdefghjkmnpqrstvwxyz";
  std::string id(beginning);
  // There are 32 signs, which divides 256, so random bytes hit each of them equally often.
  for (const char byte : Secure::Bytes(10)) id += Signs[static_cast<uint8_t>(byte) % Signs.size()];
  return id;
}
