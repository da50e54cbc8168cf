#pragma once
#include "app/activity/items/ItemDef.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/network/hub/ForPeople.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// The kinds of items that whoever is signed in has made, and others' by their ids; and what other features ask of the
// things that people carry.
class QueltItems {
 public:
  using Store = QueltLibraryStore<ItemDef>;
  using Typed = Store::Typed;
  static constexpr const char* ChangedNotice = "item.changed";

  static Store& Library();
  static auto Mine() { return Library().Mine(); }  // those that were edited last come first
  static auto Here() { return Library().Here(); }  // and those of others that the scene names
  static bool MineRead() { return Library().MineRead(); }
  static Task<> LoadMine(bool again = false) { return Library().LoadMine(again); }
  static Typed FindMine(std::string_view id) { return Library().FindMine(id); }
  static Typed Known(std::string_view id);                // at once: none while it isn't known here
  static Task<Typed> Resolve(std::string id);             // none if it can't be had
  static std::string NameOf(std::string_view typeOrTag);  // "Apple"; "fruit" for "tag:fruit"

  static Task<Store::Made> Duplicate(ItemDef def);
  static std::vector<std::string> AllTags();  // of all that are here, sorted
  // For lists: none, the items that are here, and whatever has one of their tags. What is chosen stays among them.
  static CreatorLists::Options Offer(std::string noneKey, std::string chosen);

  // It became known here, or somebody saved it and the new one is here.
  static inline PerRun<Event<const std::string&>> TypeChanged;

  // ---- what people carry. No player: oneself.
  static int CountOf(const RoomPlayer* player, std::string_view typeOrTag);
  static bool Carries(const RoomPlayer* player, std::string_view typeOrTag) { return CountOf(player, typeOrTag) > 0; }
  // Into the bags of these people, or out of them; {null} is oneself, outside a room.
  static void Give(const ForPeople::People& people, const std::string& type, int count);
  static void Take(const ForPeople::People& people, const std::string& typeOrTag, int count);

  static LibraryHeader Header(const ItemDef& def);
  static void NameAsCopy(ItemDef& def);
  static void Boot();
};

}  // namespace Quelt::Creator
