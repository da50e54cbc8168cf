/*
 * Keeps in the room's values whether gates are open, for everybody and for single accounts. Ask
 * sends a wish, and the handler from Boot passes it through Apply to SetForAll or SetFor, which
 * write the values. IsOpenFor reads them back, after the rules of the player's role. Changes to
 * either kind of value are reported through the one Changed event.
 */
#include "app/activity/zones/GateState.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/network/hub/PlayValues.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// What Ask sends. The actor stands for a player only within the room, so Apply turns it into an
// account.
struct GateSet {
  std::string id;
  bool open = false;
  int who = 0;  // actor; 0: everybody
  FIELDS(id, open, who)
};

PerRun<std::vector<Own<RoomEntries<std::string>>>> kept;

void Apply(const GateSet& wish) {
  if (wish.id.empty()) return;
  if (wish.who == 0) return GateState::SetForAll(wish.id, wish.open);
  // Nothing happens if the actor is no longer found.
  if (const RoomPlayer* player = Net::WhoIs(wish.who)) GateState::SetFor(wish.id, Net::AccountOf(player), wish.open);
}

bool MaySet(const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"zones_open_gate", "zones_close_gate"}); }

// Asked for in each frame: the same memory serves again and again.
const std::string& Key(std::string_view prefix, std::string_view id) {
  // The next call overwrites the text, so whoever needs the key for longer copies it, as SetForAll
  // does.
  static PerRun<std::string> key;
  return key->assign(prefix).append(id);
}

}  // namespace

bool GateState::IsOpenForAll(std::string_view id, bool startsOpen) {
  const std::string_view now = Net::RoomInfo(Key(OpenKey, id));
  // "1" is open and "0" is closed, whatever the start was. With no value yet, startsOpen decides.
  return now == "1" || (startsOpen && now != "0");
}

std::vector<std::string> GateState::OpenFor(std::string_view id) {
  const std::string_view now = Net::RoomInfo(Key(PersonalKey, id));
  if (now.empty()) return {};
  auto accounts = Record::Read<std::vector<std::string>>(now).OrDefault();
  std::erase(accounts, "");
  return accounts;
}

bool GateState::IsOpenFor(std::string_view id, Player player, bool startsOpen) {
  if (id.empty()) return startsOpen;
  // A rule comes first and settles it both ways: one that says false keeps the gate shut for this
  // player even while it is open for everybody.
  if (const std::optional<bool> rule = QueltPlayers::GateRule(id, player)) return *rule;
  if (IsOpenForAll(id, startsOpen)) return true;
  const std::vector<std::string> accounts = OpenFor(id);
  return !accounts.empty() && std::ranges::find(accounts, Net::AccountOf(player)) != accounts.end();
}

bool GateState::SomebodyOpens(const std::string& id, const std::string& name) {
  constexpr std::string_view Opens[]{"zones_open_gate", "zones_set_effect", "zones_switch"};
  const std::string names[]{id, name};
  // A script block may name the gate by id or by name, while the roles know it by id. A role
  // counts only if its rule opens the gate.
  return SceneBlocks::HasFor(Opens, names) ||
         std::ranges::any_of(QueltPlayers::Setup().roles, [&](const RoleDef& role) {
           const auto rule = role.can.gates.find(id);
           return rule != role.can.gates.end() && rule->second;
         });
}

void GateState::Ask(const std::string& id, bool open, Player player) {
  // Without a player the wish carries 0 and so concerns everybody.
  if (!id.empty()) Net::Request(AskKind, GateSet{id, open, player ? player->actor : 0});
}

// Closing it for everybody also takes it from single people.
void GateState::SetForAll(const std::string& id, bool open) {
  Net::SetRoomInfo(std::string(Key(OpenKey, id)), open ? "1" : "0");
  const std::string personal = Key(PersonalKey, id);
  // Opening for everybody leaves the personal list as it is. An empty list isn't written again.
  if (!open && !Net::RoomInfo(personal).empty()) Net::SetRoomInfo(personal, {});
}

void GateState::SetFor(const std::string& id, const std::string& account, bool open) {
  std::vector<std::string> accounts = OpenFor(id);
  const auto place = std::ranges::find(accounts, account);
  // Ends if the account already stands as wished. This keeps duplicates out, and place is sure to
  // point at an entry when it is erased below.
  if (account.empty() || open == (place != accounts.end())) return;
  open ? accounts.push_back(account) : void(accounts.erase(place));
  // The last account to go leaves an empty value, which OpenFor reads as nobody.
  Net::SetRoomInfo(std::string(Key(PersonalKey, id)),
                   accounts.empty() ? RoomValue() : RoomValue(Record::Write(accounts)));
}

void GateState::Boot() {
  Net::OnRequest(AskKind, [](RoomPlayer*, const GateSet& wish) { Apply(wish); }, &MaySet);
  // Whoever begins anew finds closed what was opened for them alone.
  PlayValues::RoomForgets->Listen(Action<const RoomPlayer&>([](const RoomPlayer& player) {
    for (const auto& [key, accounts] : Net::RoomInfoStartingWith(PersonalKey))
      SetFor(key.substr(PersonalKey.size()), Net::AccountOf(&player), false);
  }));
  for (const std::string_view prefix : {OpenKey, PersonalKey}) {
    // Held in kept for the whole run, as the listeners below hang on these objects.
    kept->push_back(Make<RoomEntries<std::string>>(std::string(prefix)));
    kept->back()->Changed.Listen([](const std::string& id, auto&&...) { (*Changed)(id); });
  }
}

}  // namespace Quelt::Creator
