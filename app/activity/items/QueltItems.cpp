/*
 * Answers what an item type is called, tagged and shown as, from a library store with a second map
 * of last read versions behind it. Resolve feeds that map through Learn, which raises TypeChanged
 * only when the version differs. Boot ties the store's own events to the same path, so an edited
 * type ends in TypeChanged as well. Counting goes to the bag, giving and taking to ItemGifts.
 */
#include "app/activity/items/QueltItems.h"

#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/QueltBag.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorLists.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

struct ItemsState {
  Own<QueltItems::Store> store;
  // The last version of each type that was read. A newer one takes its place once it is here, so that no type is
  // unknown meanwhile.
  std::map<std::string, QueltItems::Typed, std::less<>> known;
};
PerRun<ItemsState> itemsState;

void Learn(const QueltItems::Typed& def) {
  QueltItems::Typed& known = itemsState->known[def->id];
  // The map holds the new version before the event is raised, so a listener that looks there
  // doesn't get the old one.
  if (std::exchange(known, def) != def) (*QueltItems::TypeChanged)(def->id);
}

Task<> LearnAgain(std::string id) { co_await QueltItems::Resolve(id); }

}  // namespace

QueltItems::Store& QueltItems::Library() {
  if (!itemsState->store) itemsState->store = Make<Store>(ItemDef::Kind, &Header, &NameAsCopy);
  return *itemsState->store;
}

QueltItems::Typed QueltItems::Known(std::string_view id) {
  if (id.empty()) return nullptr;
  // The store's answer wins. The map steps in only while the store has none.
  if (Typed read = Library().Known(std::string(id))) return read;
  const auto known = itemsState->known.find(id);
  return known == itemsState->known.end() ? nullptr : known->second;
}

Task<QueltItems::Typed> QueltItems::Resolve(std::string id) {
  if (id.empty()) co_return nullptr;
  Typed def = co_await Library().Resolve(id);
  if (def) Learn(def);
  co_return def;
}

std::string QueltItems::NameOf(std::string_view typeOrTag) {
  if (typeOrTag.starts_with(ItemUnit::TagPrefix)) return std::string(typeOrTag.substr(ItemUnit::TagPrefix.size()));
  const Typed def = Known(typeOrTag);
  return def ? def->Name() : Library().NameOf(std::string(typeOrTag));
}

// The item comes by value, so the caller's own keeps its id, version and name.
Task<QueltItems::Store::Made> QueltItems::Duplicate(ItemDef def) {
  def.id.clear();
  def.version = 0;
  NameAsCopy(def);
  return Library().Create(std::move(def));
}

// Tags that differ only in case count as one, in the spelling met first: "Fruit" and then "fruit"
// give "Fruit".
std::vector<std::string> QueltItems::AllTags() {
  std::vector<std::string> tags;
  for (const ItemDef& def : Here()) {
    for (const std::string& tag : def.tags) {
      const auto same = [&](const std::string& known) { return Text::EqualIgnoringCase(known, tag); };
      if (!Text::IsBlank(tag) && std::ranges::none_of(tags, same)) tags.push_back(tag);
    }
  }
  std::ranges::stable_sort(tags, [](const auto& a, const auto& b) { return Text::Order(a, b) < 0; });
  return tags;
}

CreatorLists::Options QueltItems::Offer(std::string noneKey, std::string chosen) {
  // The closure owns both texts and builds the list anew at each call, so items added later appear
  // in it.
  return [noneKey = std::move(noneKey), chosen = std::move(chosen)] {
    std::vector<CreatorLists::Option> offered{{"", QueltLoc::Get(noneKey)}};
    for (const ItemDef& def : Here()) offered.push_back({def.id, def.Name()});
    for (const std::string& tag : AllTags())
      offered.push_back({std::string(ItemUnit::TagPrefix) + tag, QueltLoc::Get("items.spot.tagChip", {tag})});
    // An empty choice matches the first entry, so nothing is added for it.
    if (!std::ranges::count(offered, chosen, &CreatorLists::Option::id)) offered.push_back({chosen, NameOf(chosen)});
    return offered;
  };
}

int QueltItems::CountOf(const RoomPlayer* player, std::string_view typeOrTag) {
  return QueltBag::CountOf(player, typeOrTag);
}
void QueltItems::Give(const ForPeople::People& people, const std::string& type, int count) {
  ItemGifts::Give(people, type, count);
}
void QueltItems::Take(const ForPeople::People& people, const std::string& typeOrTag, int count) {
  ItemGifts::Take(people, typeOrTag, count);
}

LibraryHeader QueltItems::Header(const ItemDef& def) {
  LibraryHeader header{.title = def.name, .sub = def.carry.touch ? "collectible" : "item"};
  for (const std::string& tag : def.tags) header.tags.push_back("tag:" + tag);
  if (!def.icon.empty()) header.thumb = def.icon;
  return header;
}

void QueltItems::NameAsCopy(ItemDef& def) {
  // Walks over a copy, because Set changes the name during the loop.
  for (const auto& [language, name] : LocText(def.name).ByLanguage)
    def.name.Set(language, QueltLoc::GetIn(language, "items.copyName", {name}));
}

void QueltItems::Boot() {
  Library().Listen(ChangedNotice);
  Library().Changed.Listen(&Library(), [](const std::string& id) {
    // Types that were never read here are left until somebody resolves them.
    if (itemsState->known.contains(id)) LearnAgain(id).Forget();
  });
  Library().MineChanged.Listen(&Library(), [] {
    // Gathered first and learned afterwards, since Learn writes to the map being walked and calls
    // listeners.
    std::vector<Typed> news;
    for (const auto& [id, known] : itemsState->known) {
      if (Typed mine = FindMine(id); mine && mine != known) news.push_back(std::move(mine));
    }
    for (const Typed& def : news) Learn(def);
  });
}

}  // namespace Quelt::Creator
