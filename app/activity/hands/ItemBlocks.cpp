// The blocks with which scripts give and take things, and hear of what people do with them.
#include "app/activity/hands/ItemBlocks.h"

#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/hands/ItemGiving.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemGifts.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

std::vector<RoomPlayer*> PlayersOf(const std::optional<Choice>& audience, const ScriptRun& run) {
  return CreatorFlowBlocks::PlayersOf(audience, run);
}
// An audience left out is read as an empty choice, with Everyone handed over as the fallback.
bool IsForAll(const std::optional<Choice>& audience) {
  return ScriptAuthority::ParseAudience(audience.value_or(Choice()), Audience::Everyone).Kind ==
         Audience::Kinds::Everyone;
}

// ---- what they do

int Number(std::optional<float> number) { return std::clamp(Numbers::RoundToInt(number.value_or(1)), 1, 99); }

// How many share a slot says the kind, so it is read first: the next block already counts what was given. What a script
// gives to all when somebody comes isn't kept for those who come later: it gives to them again.
Task<> GiveItems(ScriptRun run, std::optional<float> n, Choice item, std::optional<Choice> audience) {
  // Asked before the first wait, because other scripts may be entered while this one is waiting
  // for the kind.
  const bool greets = RoomPlayerEvents::Greets(ScriptEngine::Entering());
  if (!QueltItems::Known(item)) co_await QueltItems::Resolve(item);
  // The script may have been stopped during the wait; then nothing is given.
  if (run.Token.Requested()) co_return;
  // A greeting names the people one by one, so the gift is for those only. Otherwise PlayersOrAll
  // may stand for everybody. Either way the audience is worked out after the wait, not before it.
  const ForPeople::People people =
      greets ? ForPeople::People(PlayersOf(audience, run)) : CreatorFlowBlocks::PlayersOrAll(audience, run);
  QueltItems::Give(people, item, Number(n));
}
void TakeItems(ScriptRun run, std::optional<float> n, Choice item, std::optional<Choice> audience) {
  QueltItems::Take(CreatorFlowBlocks::PlayersOrAll(audience, run), item, Number(n));
}

// Showing is the default: only "hide", in any case and with spaces around it, hides the item. For
// everyone the placed item itself is switched; for some people the change goes through ItemGifts
// with the item's id.
void ShowItem(ScriptRun run, std::optional<Choice> action, Choice placed, std::optional<Choice> audience) {
  QueltItem* item = QueltItem::Find(placed);
  if (!item) return CreatorFlowBlocks::Missing("Show / hide item", "no such placed item in this scene.");
  const bool show = !Text::EqualIgnoringCase(Text::Trim(action.value_or(Choice())), "hide");
  if (IsForAll(audience)) return item->SetShown(show, false);
  ItemGifts::Show(PlayersOf(audience, run), item->Id(), show);
}

// Goes by a list of people even when the audience is everyone, unlike ShowItem and StartHunt.
void EmptySpot(ScriptRun run, Choice spot, std::optional<Choice> audience) {
  QueltDropSpot* found = QueltDropSpot::Find(spot);
  if (!found) return CreatorFlowBlocks::Missing("Empty spot", "no such drop spot in this scene.");
  found->EmptyFor(PlayersOf(audience, run));
}

void StartHunt(ScriptRun run, Choice hunt, std::optional<Choice> audience) {
  QueltHunt* found = QueltHunt::Find(hunt);
  if (!found) return CreatorFlowBlocks::Missing("Start hunt", "no such hunt in this scene.");
  // Offline there is only the player here, so the audience makes no difference and the hunt is
  // started as a whole.
  if (IsForAll(audience) || !QueltCreatorNet::Online()) return found->Start();
  for (RoomPlayer* player : PlayersOf(audience, run)) found->StartFor(player);
}

// ---- what they hear of. No item chosen means any.

bool Fits(const std::string& wanted, const ItemUnit& unit) { return wanted.empty() || unit.Is(wanted); }

// The triggers below share this shape: the constructor reads the chosen ids once, Hook subscribes
// to an event, and the handler drops what doesn't match before it fires.
class ItemTaken final : public FeatureTrigger {
 public:
  explicit ItemTaken(BlockParameters& inputs) : item_(inputs.GetDropdown("item")) {}

 private:
  void Hook() override { Hear(*QueltItemRoom::Taken, &ItemTaken::OnTaken); }
  void OnTaken(QueltItem*, const ItemUnit& unit, bool) {
    if (Fits(item_, unit)) Fire();
  }
  std::string item_;
};

// The spot must be the chosen one, while an item left open lets each item through.
class ItemPut final : public FeatureTrigger {
 public:
  explicit ItemPut(BlockParameters& inputs)
      : item_(inputs.GetDropdown("item")),
        spot_(inputs.GetDropdown("spot")),
        which_(Text::Lower(Text::Trim(inputs.GetDropdown("which")))) {}

 private:
  void Hook() override { Hear(*QueltDropSpot::Put, &ItemPut::OnPut); }
  void OnPut(QueltDropSpot& spot, const ItemUnit& unit, bool right) {
    // Compares with the opposite word, so that anything but "right" or "wrong" hears both. A right
    // item passes for "right" and for an empty choice, but not for "wrong".
    if (spot.Id() == spot_ && Fits(item_, unit) && which_ != (right ? "wrong" : "right")) Fire();
  }
  std::string item_, spot_, which_;
};

class SpotComplete final : public FeatureTrigger {
 public:
  explicit SpotComplete(BlockParameters& inputs) : spot_(inputs.GetDropdown("spot")) {}

 private:
  void Hook() override { Hear(*QueltDropSpot::Completed, &SpotComplete::OnComplete); }
  void OnComplete(QueltDropSpot& spot, bool personal) {
    if (spot.Id() != spot_) return;
    // A personal spot is complete for one person, so the trigger fires here alone. A shared one is
    // complete for all, so it fires for the room under the spot's id.
    if (personal)
      Fire();
    else
      FireForRoom(spot_);
  }
  std::string spot_;
};

// Runs with the giver, and only after a yes: ItemGiving raises Given when the answer was accepted,
// not when the offer is sent.
class ItemGiven final : public FeatureTrigger {
 public:
  explicit ItemGiven(BlockParameters& inputs) : item_(inputs.GetDropdown("item")) {}

 private:
  void Hook() override { Hear(*ItemGiving::Given, &ItemGiven::OnGiven); }
  void OnGiven(const ItemUnit& unit, int) {
    if (Fits(item_, unit)) Fire();
  }
  std::string item_;
};

class HuntFound final : public FeatureTrigger {
 public:
  explicit HuntFound(BlockParameters& inputs) : hunt_(inputs.GetDropdown("hunt")) {}

 private:
  void Hook() override { Hear(*QueltHunt::Found, &HuntFound::OnFound); }
  void OnFound(QueltHunt& hunt) {
    if (hunt.Id() == hunt_) Fire();
  }
  std::string hunt_;
};

// Hunts for each person or for the room are heard through Done. Team hunts are worked out from the
// progress instead, with done_ keeping the last known state of each team.
class HuntDone final : public FeatureTrigger {
 public:
  explicit HuntDone(BlockParameters& inputs) : hunt_(inputs.GetDropdown("hunt")) {}

 private:
  void Hook() override {
    // Teams that are done already are noted without firing, before listening starts. Otherwise the
    // first change in progress would fire for hunts finished long ago.
    done_.clear();
    LookAtTeams(false);
    Hear(*QueltHunt::Done, &HuntDone::OnDone);
    Hear(*QueltHunt::ProgressChanged, &HuntDone::OnProgress);
  }
  void OnDone(QueltHunt& hunt, const std::string&) {
    if (hunt.Id() != hunt_) return;
    // Nothing happens here for a team hunt; LookAtTeams fires for those, and doing both would fire
    // twice.
    if (hunt.block().scope == HuntBlock::Each) Fire();
    if (hunt.block().scope == HuntBlock::Room) FireForRoom(hunt_);
  }
  void OnProgress() { LookAtTeams(true); }

  // Every device sees how far each team is: the one that decides needn't be of the team that is done.
  void LookAtTeams(bool fires) {
    const QueltHunt* hunt = QueltHunt::Find(hunt_);
    if (!hunt || hunt->block().scope != HuntBlock::Team) return;
    // Those who are in none hunt together as well.
    std::map<std::string, std::vector<RoomPlayer*>> teams;
    // Offline a single null stands for the player here, so the loop below still has one team to
    // look at.
    for (RoomPlayer* player :
         QueltCreatorNet::Online() ? QueltCreatorNet::Everyone() : std::vector<RoomPlayer*>{nullptr})
      teams[std::string(QueltPlayers::TeamOf(player))].push_back(player);
    for (const auto& [team, people] : teams) {
      // One member speaks for the whole team. A group exists only once somebody was added to it,
      // so front() has a value.
      const bool done = hunt->IsDone(people.front());
      // Stores the new state and fires only on the step from not done to done. A team not seen
      // before counts as not done. Done again stays silent, while going back to not done is
      // stored, so a hunt started anew can fire once more. The exchange comes first, so the state
      // is kept even when fires is false.
      if (std::exchange(done_[team], done) != done && done && fires)
        FireForRoom(hunt_ + team, ScriptRun::About(people));
    }
  }
  std::string hunt_;
  std::map<std::string, bool> done_;  // teams
};

// ---- lists

std::vector<NamedRecord> Kinds(bool tags) {
  std::vector<NamedRecord> all;
  for (const ItemDef& def : QueltItems::Here()) all.push_back({def.id, def.Name()});
  all = RecordLists::Sorted(std::move(all));
  for (const QueltItem* item : QueltItem::Present()) {
    const std::string& type = item->block().type;
    // Looks through what has been gathered so far, so two placed items of the same unlisted kind
    // give one entry, named after the first.
    if (!type.empty() && !std::ranges::count(all, type, &NamedRecord::id)) all.push_back({type, item->Name()});
  }
  // The prefix in the id sets a tag apart from the id of a kind, since both stand in one list.
  for (const std::string& tag : tags ? QueltItems::AllTags() : std::vector<std::string>())
    all.push_back({std::string(ItemUnit::TagPrefix) + tag, UI::QueltLoc::Get("items.spot.tagChip", {tag})});
  return all;
}

std::vector<QueltItem*> PlacedItems() { return QueltItem::Present(); }
std::vector<QueltDropSpot*> Spots() { return QueltDropSpot::Present(); }
std::vector<QueltHunt*> Hunts() { return QueltHunt::Present(); }

void AddLists() {
  RecordLists::Add("creator.items", [] { return Kinds(false); }, "flow.items.unknown");
  RecordLists::Add("creator.items_tags", [] { return Kinds(true); }, "flow.items.unknown");
  RecordLists::AddByName("creator.placed_items", &PlacedItems, "flow.items.unknown");
  RecordLists::AddByName("creator.spots", &Spots, "flow.items.unknownSpot");
  RecordLists::AddByName("creator.hunts", &Hunts, "flow.items.unknownHunt");
  const auto renew = [](std::initializer_list<const char*> lists) {
    // The names are copied into a vector because the array behind an initializer_list is gone once
    // the call to renew ends. The pointers stay valid, as they point to literals.
    return Action<>([all = std::vector<const char*>(lists)] {
      for (const char* list : all) DynamicDropdownRegistry::Changed(list);
    });
  };
  QueltItems::Library().MineChanged.Listen(renew({"creator.items", "creator.items_tags"}));
  // Kinds also reads the placed items, so a change among them renews the two lists of kinds as
  // well.
  QueltItem::Changed->Listen(renew({"creator.placed_items", "creator.items", "creator.items_tags"}));
  QueltDropSpot::Changed->Listen(renew({"creator.spots"}));
  QueltHunt::Changed->Listen(renew({"creator.hunts"}));
}

// ---- what lies in a drop spot: each person has things of their own there, or all see the same

// Other people only tell a summary of their own spots: how many things, how many of them right, the sum.
float OthersHave(const RoomPlayer* who, const std::string& spot, size_t value) {
  const Reading<Json> all = ReadJson(QueltCreatorNet::Info(who, QueltDropSpot::SummaryKey));
  if (!all) return 0;
  const Json& values = PartOf(*all, spot);
  const bool known = values.is_array() && values.size() > value && values[value].is_number();
  return known ? static_cast<float>(values[value].get<double>()) : 0;
}

// Only here must the summary be used. A shared spot is the same for all, and no player given means
// the player here, so both are read from the spot itself.
bool IsOthersOwn(const QueltDropSpot& spot, const RoomPlayer* who) {
  return spot.block().IsPersonal() && who && who != QueltCreatorNet::Me();
}

// An unknown spot sums to 0, so a script goes on with a number.
float SumIn(const RoomPlayer* who, const std::string& id) {
  const QueltDropSpot* spot = QueltDropSpot::Find(id);
  if (!spot) return 0;
  return IsOthersOwn(*spot, who) ? OthersHave(who, id, 2) : spot->Total();
}

float ThingsIn(const RoomPlayer* who, const std::string& id) {
  const QueltDropSpot* spot = QueltDropSpot::Find(id);
  if (!spot) return 0;
  return IsOthersOwn(*spot, who) ? OthersHave(who, id, 0) : static_cast<float>(spot->Count());
}

// Must agree with IsOthersOwn: only a personal spot has a value for each person. A spot that isn't
// found counts as the room's.
HeldBy HolderOfSpot(const std::string& id) {
  const QueltDropSpot* spot = QueltDropSpot::Find(id);
  return spot && spot->block().IsPersonal() ? HeldBy::Person : HeldBy::Room;
}

}  // namespace

// The names in braces stand in the order of the function's parameters after the run. Whoever
// reorders one must reorder the other.
void RegisterItemBlocks() {
  AddLists();
  BlockCommandRegistry::Register("items_give", {"n", "item", "audience"}, &GiveItems);
  BlockCommandRegistry::Register("items_take", {"n", "item", "audience"}, &TakeItems);
  BlockCommandRegistry::Register("items_visibility", {"action", "placed", "audience"}, &ShowItem);
  BlockCommandRegistry::Register("items_empty_spot", {"spot", "audience"}, &EmptySpot);
  BlockCommandRegistry::Register("items_start_hunt", {"hunt", "audience"}, &StartHunt);
  BlockCommandRegistry::Register<ItemTaken>("trigger_item_taken");
  BlockCommandRegistry::Register<ItemPut>("trigger_item_put");
  BlockCommandRegistry::Register<SpotComplete>("trigger_spot_complete");
  BlockCommandRegistry::Register<ItemGiven>("trigger_item_given");
  BlockCommandRegistry::Register<HuntFound>("trigger_hunt_found");
  BlockCommandRegistry::Register<HuntDone>("trigger_hunt_done");
  // Offers tags as well as kinds, so CountOf may be given an id that starts with the tag prefix.
  BoolReporters::Register(
      "reporter_item_carries",
      [](const RoomPlayer* who, const std::string& item) { return QueltBag::CountOf(who, item) > 0; },
      "creator.items_tags");
  ValueReporters::Register(
      "reporter_item_count",
      [](const RoomPlayer* who, const std::string& item) { return static_cast<float>(QueltBag::CountOf(who, item)); },
      "creator.items_tags");
  ValueReporters::Register("reporter_spot_total", &SumIn, "creator.spots");
  ValueReporters::Register("reporter_spot_items", &ThingsIn, "creator.spots");
  for (const char* block : {"reporter_spot_total", "reporter_spot_items"}) SharedValues::Add(block, &HolderOfSpot);
  ValueReporters::Register(
      "reporter_hunt_progress",
      [](const RoomPlayer* who, const std::string& id) {
        const QueltHunt* hunt = QueltHunt::Find(id);
        // A hunt that isn't found reports 0, like an unknown spot.
        return hunt ? static_cast<float>(hunt->FoundCount(who)) : 0;
      },
      "creator.hunts");
  // These are beginnings of names: "reporter_item_" begins both reporters about items. A new
  // reporter should keep to this naming.
  BuildsOn::Add("item", {"reporter_item_"});
  BuildsOn::Add("flow", {"reporter_item_", "reporter_spot_"});  // given to others, or put back
  BuildsOn::Add("spot", {"reporter_spot_"});
  BuildsOn::Add("hunt", {"reporter_hunt_"});
  // Follows the scope of the hunt, so the value is kept by room, team or person just as the
  // progress is. A hunt that isn't found counts as the room's.
  SharedValues::Add("reporter_hunt_progress", [](const std::string& id) {
    const QueltHunt* hunt = QueltHunt::Find(id);
    if (!hunt || hunt->block().scope == HuntBlock::Room) return HeldBy::Room;
    return hunt->block().scope == HuntBlock::Team ? HeldBy::Team : HeldBy::Person;
  });
}

}  // namespace Quelt::Creator
