/*
 * Follows what has been found in a hunt and tells the player when a find counts or the hunt is
 * complete. Picking up, dropping or clicking an item leads through FindFor, which names the find,
 * to Record. A find that a player makes alone, or offline, is written at once; online, one for a
 * team or the room goes as a Wish to CountFind on the deciding device, which writes it to the
 * room's table. Written values come back through HearRoom to HearProgress, which renews mine_,
 * settles the finds in asked_ and notices completion. Boot connects all this and has to run before
 * finds are heard.
 */
#include "app/activity/hunts/QueltHunt.h"

#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltNotices.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {

constexpr std::string_view NoTeam = "none";

// No text means that nothing was found yet, and text that can't be read counts as the same.
HuntProgress ReadProgress(std::string_view text) {
  return text.empty() ? HuntProgress() : ::Record::Read<HuntProgress>(text, ::Record::Blocks).OrDefault();
}

// The closing colon ends the tag, so that finds of "fruits" don't count for "fruit".
std::string PrefixOf(const std::string& tag) { return std::string(ItemUnit::TagPrefix) + tag + ":"; }
bool IsOfTag(const std::string& find, const std::string& tag) {
  return Text::Lower(find).starts_with(Text::Lower(PrefixOf(tag)));
}

int CountOf(const HuntBlock& block, const std::vector<std::string>& found) {
  int total = 0;
  for (const HuntTarget& target : block.find) {
    const auto counts = [&](const std::string& key) {
      return target.placed.empty() ? IsOfTag(key, target.tag) : key == target.placed;
    };
    total += std::min(target.Count(), static_cast<int>(std::ranges::count_if(found, counts)));
  }
  return total;
}

// Checks a player's word that an item lies in their own spot. Only they know what lies there.
bool LiesIn(const std::string& id, const ItemUnit& unit, const RoomPlayer& by) {
  const QueltDropSpot* spot = QueltDropSpot::Find(id);
  return spot && (!spot->IsShared() || std::ranges::any_of(spot->Contents(), [&](const SpotEntry& entry) {
           return by.Is(entry.by) && entry.unit.type == unit.type && entry.unit.src == unit.src;
         }));
}

}  // namespace

int HuntBlock::Total() const {
  int total = 0;
  for (const HuntTarget& target : find) total += target.Count();
  return total;
}

std::string QueltHunt::Title() const {
  std::string title = block().title.Get();
  return title.empty() ? Name() : title;
}

// If the chosen spot is gone or none was chosen, the spot with the smallest id takes its place.
// Devices that know the same spots thus agree without asking each other.
std::string QueltHunt::Spot() const {
  const std::vector<RuntimeMadeObject*>& spots = QueltRecords::All(QueltDropSpot::Kind);
  if (spots.empty() || std::ranges::count(spots, block().spot, &RuntimeMadeObject::objectApiID)) return block().spot;
  return (*std::ranges::min_element(spots, {}, &RuntimeMadeObject::objectApiID))->objectApiID;
}

// ---- starting

bool QueltHunt::Running() const {
  // Nothing counts while somebody edits. A hunt that waits for a script runs once "1" stands under
  // its key, either in the room's table for everybody or in the player's own.
  if (EditMode::IsOn()) return false;
  const std::string key = std::string(StartedKey) + Id();
  return block().starts == HuntBlock::StartsRoom || Net::RoomInfo(key) == "1" || Net::Info(Net::Me(), key) == "1";
}

void QueltHunt::Start() { Net::Request(AskStart, Id()); }

// Another player gets a notice, and their device calls this again with null. So the value is
// written by the player it belongs to.
void QueltHunt::StartFor(RoomPlayer* player) {
  if (player && player != Net::Me()) return Net::Notice(TellStart, Id(), player);
  Net::SetInfo(Net::Me(), std::string(StartedKey) + Id(), "1");
}

// ---- what was found

std::string QueltHunt::KeyFor(const RoomPlayer* player) const {
  // Null means the player here. Each and Room share the key "hn." plus the id but keep it in
  // different tables, the player's and the room's. Team adds its own part, as in "hn.h1.red", and
  // people without a team hunt together under "hn.h1.none".
  std::string key = std::string(ProgressKey) + Id();
  if (block().scope != HuntBlock::Team) return key;
  const std::string_view team = QueltPlayers::TeamOf(player);
  return key.append(".").append(team.empty() ? NoTeam : team);
}

HuntProgress QueltHunt::Progress(const RoomPlayer* player) const {
  if (!player || player == Net::Me()) return mine_;
  const std::string key = KeyFor(player);
  return ReadProgress(block().scope == HuntBlock::Each ? Net::Info(player, key) : Net::RoomInfo(key));
}

// Each target counts up to its own number: four apples are no apples and a globe.
int QueltHunt::FoundCount(const RoomPlayer* player) const { return CountOf(block(), Progress(player).found); }
// A hunt without targets has a total of 0 and would otherwise be done from the start.
bool QueltHunt::IsDone(const RoomPlayer* player) const { return Total() >= 1 && FoundCount(player) >= Total(); }

// Answers the key under which the unit would count, or nothing. With two of "fruit" sought and
// "tag:fruit:a" found, a unit from b gives "tag:fruit:b", one from a gives nothing again, and
// after b the target is full. A full or unfit target is passed over, as a later one may still want
// the unit.
std::string QueltHunt::FindFor(const ItemUnit& unit, const std::vector<std::string>& found) const {
  for (const HuntTarget& target : block().find) {
    if (!target.placed.empty()) {
      if (target.placed == unit.src && !std::ranges::count(found, unit.src)) return unit.src;
      continue;
    }
    if (target.tag.empty() || !unit.Is(std::string(ItemUnit::TagPrefix) + target.tag)) continue;
    const auto same = [&](const std::string& key) { return IsOfTag(key, target.tag); };
    // A unit without a source gets a chance number, so two calls for the same unit give different
    // keys.
    const std::string key = PrefixOf(target.tag) + (unit.src.empty() ? Secure::HexId().substr(0, 6) : unit.src);
    if (std::ranges::count_if(found, same) < target.Count() && !std::ranges::count(found, key)) return key;
  }
  return {};
}

void QueltHunt::Check(std::string_view means, const ItemUnit& unit, std::string_view spot) {
  // The list is copied because Record calls listeners during the loop, and these may add or remove
  // hunts. One thing can count for several hunts here, while a click in ClickFind counts for the
  // first that wants it.
  for (QueltHunt* hunt : std::vector(Present())) {
    if (hunt->block().means != means || (means == HuntBlock::Drop && hunt->Spot() != spot)) continue;
    if (!hunt->Running()) continue;
    const std::string find = hunt->FindFor(unit, hunt->mine_.found);
    if (!find.empty()) hunt->Record(find, unit);
  }
}

bool QueltHunt::IsClickTarget(const QueltItem& item) {
  return std::ranges::any_of(Present(), [&](const QueltHunt* hunt) {
    return hunt->block().means == HuntBlock::Click && hunt->Running() &&
           !hunt->FindFor(item.Unit(), hunt->mine_.found).empty();
  });
}

// FindFor gets an empty list here, so this asks whether the item is sought at all, even if the
// player here has found it. Hunts of the whole room are left out, since one find there serves
// everybody.
bool QueltHunt::StaysForOthers(const QueltItem& item) {
  if (!item.block().IsOnlyOne()) return false;
  const ItemUnit unit = item.Unit();
  const bool isListed = std::ranges::any_of(Present(), [&](const QueltHunt* hunt) {
    return hunt->block().means == HuntBlock::Click && hunt->block().scope != HuntBlock::Room && hunt->Running() &&
           !hunt->FindFor(unit, {}).empty();
  });
  // The item stays while a click on it would still count for the player here, and also when
  // nothing asks for it any more. If something else asks for it, it may be taken.
  return isListed && (IsClickTarget(item) || !(*QueltItem::Asked)(unit));
}

bool QueltHunt::ClickFind(const QueltItem& item) {
  for (QueltHunt* hunt : std::vector(Present())) {
    if (hunt->block().means != HuntBlock::Click || !hunt->Running()) continue;
    const std::string find = hunt->FindFor(item.Unit(), hunt->mine_.found);
    if (find.empty()) continue;
    hunt->Record(find, item.Unit());
    return true;
  }
  return false;
}

void QueltHunt::Record(const std::string& find, const ItemUnit& unit) {
  const std::string key = KeyFor(nullptr);
  if (Net::Online() && block().scope != HuntBlock::Each) {
    // A second click before the room has answered must not send the same find again.
    if (std::ranges::count(asked_, find)) return;
    asked_.push_back(find);  // it counts once the room has it
    return Net::Request(AskFind, Wish{Id(), key, find, unit});
  }
  // From here on nobody has to be asked: the hunt is the player's own, or there is no connection.
  HuntProgress progress = mine_;
  progress.found.push_back(find);
  progress.last = QueltItemRoom::MyActor();
  const std::string text = ::Record::Write(progress, ::Record::Blocks);
  if (block().scope == HuntBlock::Each)
    Net::SetInfo(Net::Me(), key, text);
  else
    Net::SetRoomInfo(key, text);
  // This comes before Counted, whose notice reads the new number from mine_.
  mine_ = std::move(progress);
  Counted(find);
  (*Settled)(*this, Net::Me());
  HearProgress();
}

// Runs for finds of the player here, once they count. It also restarts the time from which hints
// are reckoned.
void QueltHunt::Counted(const std::string& find) {
  lastFind_ = Clock::RealTime();
  QueltUISound::Play(QueltUICue::Success);
  QueltNotices::Minor(QueltLoc::Get("items.hunt.found", {Title(), FoundCount(), Total()}), "check_circle",
                      ToastKind::Info);
  QueltSessions::Record(
      {.sys = "items", .type = "hunt.find", .ref = Id(), .data = Json{{"find", find}, {"scope", block().scope}}});
  (*Found)(*this);
}

// On the device that decides: a find of somebody's team, or of everybody. What isn't sought doesn't count, nor does
// the same thing twice.
void QueltHunt::CountFind(RoomPlayer* by, const Wish& wish) {
  QueltHunt* hunt = Find(wish.hunt);
  // Finds of Each never come this way. The key must be the one the asking player has now, so a
  // wish for "hn.h1.red" is dropped if they have meanwhile changed to blue.
  if (!by || !hunt || hunt->block().scope == HuntBlock::Each || hunt->KeyFor(by) != wish.key) return;
  if (hunt->block().means == HuntBlock::Drop && !LiesIn(hunt->Spot(), wish.unit, *by)) return;
  const QueltItem* home = QueltItem::Find(wish.unit.src);
  const bool picked = hunt->block().means == HuntBlock::Pickup;
  // If the item still has its place in the scene, its own unit is used instead of the one sent.
  // Picked up things, and those without such a place, have to be proven for this player.
  const auto unit = picked || !home ? ItemDecision::Proven(wish.unit, by) : home->Unit();
  if (!unit) return;
  // Read from the room, as mine_ holds the progress of this device's own team, which may be
  // another.
  HuntProgress progress = ReadProgress(Net::RoomInfo(wish.key));
  std::string find = hunt->FindFor(*unit, progress.found);
  if (find.empty()) return;
  // Things from nowhere get a number by chance: theirs, so that they know it again.
  const auto stem = [](const std::string& key) { return key.substr(0, key.rfind(':')); };
  // The asker waits for its own key in asked_. If this device drew "tag:fruit:3f" and the wish
  // says "tag:fruit:90", the stems agree and the second is stored. A key with another tag isn't
  // taken over.
  if (unit->src.empty() && stem(find) == stem(wish.find) && !std::ranges::count(progress.found, wish.find))
    find = wish.find;
  progress.found.push_back(std::move(find));
  progress.last = by->person;
  Net::SetRoomInfo(wish.key, ::Record::Write(progress, ::Record::Blocks));
  (*Settled)(*hunt, by);
}

// ---- what the room says

void QueltHunt::HearProgress() {
  const std::string key = KeyFor(nullptr);
  const HuntProgress progress =
      ReadProgress(block().scope == HuntBlock::Each ? Net::Info(Net::Me(), key) : Net::RoomInfo(key));
  const int found = static_cast<int>(progress.found.size());
  mine_ = progress;
  // A find by a teammate puts off the hint too. At -1 there is nothing to compare with yet.
  if (seen_ >= 0 && found > seen_) lastFind_ = Clock::RealTime();
  if (found < seen_) asked_.clear();  // a new session, in which everything is to be found again
  seen_ = found;
  for (const std::string& find : std::vector(asked_)) {
    if (!std::ranges::count(progress.found, find)) continue;
    std::erase(asked_, find);
    // Somebody else may have found the same thing first. Then the wish is settled without a
    // notice.
    if (progress.last == QueltItemRoom::MyActor()) Counted(find);
  }
  (*ProgressChanged)();
  if (!Running()) return;
  // Only a step from known undone to done is announced. With 2 of 3 found, the first reading
  // stores false and the third find brings the notice. With 3 of 3 at the first reading, the old
  // value is empty and nothing is said; later readings find true.
  const std::optional<bool> before = std::exchange(done_, IsDone());
  if (before != false || !*done_) return;
  const bool alone = block().scope == HuntBlock::Each;
  const std::string who = alone                              ? "me"
                          : block().scope == HuntBlock::Team ? std::string(QueltPlayers::TeamOf())
                                                             : "room";
  QueltUISound::Play(QueltUICue::Success);
  PlayNotice::ShowKeyWith("items.hunt.done", ToastKind::Success, {Title()});
  // Everybody who shares the hunt sees the notice, but the session is told by the one who made the
  // last find.
  if (alone || progress.last == QueltItemRoom::MyActor()) {
    QueltSessions::Record(
        {.sys = "items", .type = "hunt.done", .ref = Id(), .data = Json{{"scope", block().scope}, {"found", found}}});
  }
  (*Done)(*this, who);
}

void QueltHunt::HearRoom(const RoomTable& changed) {
  for (const auto& [key, value] : changed) {
    const std::string_view name = key.text() ? *key.text() : std::string_view();
    if (!name.starts_with(ProgressKey) && !name.starts_with(StartedKey)) continue;
    // Both prefixes have three characters, so one length fits both. What follows a further dot is
    // the team: "hn.h1.red" leads to hunt h1. A start also goes to HearProgress, which gives done_
    // its first value.
    std::string_view id = name.substr(ProgressKey.size());
    if (QueltHunt* hunt = Find(id.substr(0, id.find('.')))) hunt->HearProgress();
  }
}

void QueltHunt::Boot() {
  Net::OnRequest(AskFind, &CountFind, &Net::Anybody);
  // Things that are only offered while somebody is asked for them.
  QueltItem::Asked->Add([](const ItemUnit& unit) {
    return std::ranges::any_of(Present(), [&](const QueltHunt* hunt) {
      return hunt->Running() && !hunt->FindFor(unit, hunt->mine_.found).empty();
    });
  });
  // After a change of one's own team KeyFor names another value, so the hunts begin anew from
  // there. For others it is enough to refresh what is shown.
  QueltPlayers::TeamChanged->Listen(Action<RoomPlayer*, const std::string&>([](RoomPlayer* who, const std::string&) {
    if (who && who != Net::Me()) return (*ProgressChanged)();
    for (QueltHunt* hunt : Present()) hunt->Begin();
  }));
  // Coming back to the same room keeps seen_ and asked_, so that finds made meanwhile are still
  // noticed. Entering afresh or leaving starts from nothing.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    for (QueltHunt* hunt : Present()) {
      if (in && *Net::Rejoined)
        hunt->HearProgress();
      else
        hunt->Begin();
    }
  }));
  Net::OnRequest(
      AskStart,
      [](RoomPlayer*, const std::string& id) {
        if (Find(id)) Net::SetRoomInfo(std::string(StartedKey) + id, "1");
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_start_hunt"}); });
  Net::OnNotice(
      TellStart,
      [](RoomPlayer*, const std::string& id) {
        if (QueltHunt* hunt = Find(id)) hunt->StartFor(nullptr);
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"items_start_hunt"}); });
  Net::KeepUntilHeard(TellStart);
  Net::RoomChanged->Listen(Action<const RoomTable&>(&HearRoom));
  // Progress of Each and starts for one player lie in the player's own table. Those of other
  // players don't concern the hunts here.
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>([](RoomPlayer* who, const RoomTable& changed) {
    if (!who || who == Net::Me()) HearRoom(changed);
  }));
  QueltItemRoom::Taken->Listen(Action<QueltItem*, const ItemUnit&, bool>(
      [](QueltItem*, const ItemUnit& unit, bool) { Check(HuntBlock::Pickup, unit, ""); }));
  QueltDropSpot::Put->Listen(Action<QueltDropSpot&, const ItemUnit&, bool>(
      [](QueltDropSpot& spot, const ItemUnit& unit, bool) { Check(HuntBlock::Drop, unit, spot.Id()); }));
}

// ---- its life

// Finds from before the start aren't announced again.
void QueltHunt::Begin() {
  // These have to be emptied before HearProgress, which then takes what it reads as the state to
  // compare with.
  done_.reset();
  seen_ = -1;
  asked_.clear();
  HearProgress();
}

void QueltHunt::OnBlock() {
  // New settings can change the scope, and with it the key, or the number sought, so older
  // readings no longer compare.
  Begin();
  (*Changed)();
}

void QueltHunt::OnShown() { lastFind_ = Clock::RealTime(); }

void QueltHunt::OnDestroy() {
  for (const auto& [find, mark] : marks_) {
    if (mark) Destroy(*mark);
  }
  if (hint_) Destroy(*hint_);
  hidden_->reset();
  (*Changed)();
}

}  // namespace Quelt::Creator
