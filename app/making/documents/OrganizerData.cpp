/*
 * Joins two states of a person's folders, marks and histories with the help of the state they last
 * had in common. Merge goes through the kinds of documents, and for each kind that both sides
 * changed it joins the fields one by one, with a rule of its own for each. The two templates do
 * the comparing: one for lists, one for maps, which leaves real conflicts to a function of its
 * caller. Folder names go through MakeFolder, which keeps them sorted and free of doubles that
 * differ only in case.
 */
#include "app/making/documents/OrganizerData.h"

#include <set>

#include "base/Text.h"

namespace Quelt::Creator {

namespace {

template <class List, class Item>
bool Has(const List& list, const Item& item) {
  return std::ranges::find(list, item) != list.end();
}

// Joins two lists that began as `common`: an item that one side alone has was either added there, or removed on the
// other.
template <class T>
std::vector<T> MergeLists(const std::vector<T>& common, const std::vector<T>& here, const std::vector<T>& there) {
  // From common {a, b}, here {a, c} and there {a, b, d} comes {a, d, c}: b was removed here, and
  // the other side's order goes first.
  std::vector<T> merged;
  for (const T& item : there) {
    if (Has(here, item) || !Has(common, item)) merged.push_back(item);
  }
  for (const T& item : here) {
    if (!Has(there, item) && !Has(common, item)) merged.push_back(item);
  }
  return merged;
}

// A value that only one side changed is taken from there. `choose` has both, and what they had in common.
template <class Map, class F>
Map MergeMaps(const Map& common, const Map& here, const Map& there, F choose) {
  using Value = typename Map::mapped_type;
  auto at = [](const Map& map, const std::string& key) -> const Value* {
    auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
  };
  // Two missing entries count as the same, so an absence is compared like a value.
  auto same = [](const Value* a, const Value* b) { return a && b ? *a == *b : a == b; };
  std::set<std::string> keys;
  for (const Map* map : {&here, &there}) {
    for (const auto& [key, value] : *map) keys.insert(key);
  }
  Map merged;
  for (const std::string& key : keys) {
    const Value *was = at(common, key), *ours = at(here, key), *theirs = at(there, key);
    // A change beats a removal: was 3, ours 4 and theirs gone gives 4. A removal wins only over an
    // unchanged value: was 3, ours 3 and theirs gone gives nothing.
    const Value* taken = same(ours, was) ? theirs : same(theirs, was) || !theirs ? ours : !ours ? theirs : nullptr;
    // Null means either that the entry goes or that both sides changed it; only in the second case
    // are both values there to choose from.
    if (taken)
      merged[key] = *taken;
    else if (ours && theirs)
      merged[key] = choose(was ? *was : Value(), *ours, *theirs);
  }
  return merged;
}

}  // namespace

const std::string* OrganizerData::Kind::FindFolder(std::string_view name) const {
  auto found = std::ranges::find_if(folders, [&](const auto& known) { return Text::EqualIgnoringCase(known, name); });
  return found == folders.end() ? nullptr : &*found;
}

std::string OrganizerData::Kind::MakeFolder(std::string_view name) {
  // The spelling that is there wins: with "Maths" in the list, "maths" returns "Maths". Callers
  // have to store what is returned, not what they passed.
  if (const std::string* known = FindFolder(name)) return *known;
  folders.emplace_back(name);
  Sort();
  return std::string(name);
}

void OrganizerData::Kind::Sort() {
  std::ranges::stable_sort(folders, {}, [](const std::string& name) { return Text::Lower(name); });
}

OrganizerData OrganizerData::Merge(const OrganizerData& common, const OrganizerData& here, const OrganizerData& there) {
  OrganizerData merged{.stamp = std::max(here.stamp, there.stamp)};
  // On equal stamps this side wins.
  const bool oursIsNewer = here.stamp >= there.stamp;
  merged.kinds = MergeMaps(common.kinds, here.kinds, there.kinds, [&](const Kind& was, const Kind& a, const Kind& b) {
    Kind kind;
    // Both sides may have added one folder in different case, which MergeLists takes for two.
    for (const std::string& folder : MergeLists(was.folders, a.folders, b.folders)) kind.MakeFolder(folder);
    kind.at = MergeMaps(was.at, a.at, b.at,
                        [&](const auto&, const auto& ours, const auto& theirs) { return oursIsNewer ? ours : theirs; });
    // A folder that somebody put something into stays, even if it was deleted elsewhere.
    for (auto& [id, folder] : kind.at) folder = kind.MakeFolder(folder);
    kind.fav = MergeLists(was.fav, a.fav, b.fav);
    // The later opening counts, whichever side has the newer stamp.
    kind.used = MergeMaps(was.used, a.used, b.used,
                          [](int64_t, int64_t ours, int64_t theirs) { return std::max(ours, theirs); });
    // Scenes added on both sides all stay: was {1}, ours {1, 2} and theirs {1, 3} gives {1, 3, 2}.
    kind.scenes = MergeMaps(was.scenes, a.scenes, b.scenes, [](const auto& was, const auto& ours, const auto& theirs) {
      return MergeLists(was, ours, theirs);
    });
    return kind;
  });
  return merged;
}

}  // namespace Quelt::Creator
