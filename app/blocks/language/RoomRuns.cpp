/*
 * Makes an event that several devices hear of start its script on one of them. Once either runs
 * the script and sends a notice, or keeps it in the room's waiting list; a notice from elsewhere
 * removes the waiting entry, or is itself kept if it came before the event. When the master
 * changes, the new one runs what still waits. First times for a person are kept apart from this,
 * as entries in the room's info under hashed keys.
 */
#include "app/blocks/language/RoomRuns.h"

#include <set>

#include "app/blocks/language/ScriptAuthority.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/PerRoom.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "engine/scene/Clock.h"

using Net = Quelt::Creator::QueltCreatorNet;

namespace {

constexpr const char *SayRan = "script.ran", *AskHad = "script.had";
constexpr double RemembersFor = 30, EarlyFor = 3;  // seconds

// An entry is one of two things: an event heard here whose script may still be needed, or a notice
// that came ahead of its event and has no script.
struct Heard {
  std::string event;
  double at;
  bool ran = false;  // another device has run it already, before this one heard of the event
  Action<> run;
};
PerRoom<std::vector<Heard>> waiting;

// Drops what is too old, then removes one match at most, so an event that happens twice needs two
// notices. A notice from second 10 still meets its event at second 13, but not at 13.5.
bool Take(const std::string& event, bool ran) {
  std::erase_if(*waiting, [now = Clock::RealTime()](const Heard& heard) {
    return now - heard.at > (heard.ran ? EarlyFor : RemembersFor);
  });
  const auto same =
      std::ranges::find_if(*waiting, [&](const Heard& heard) { return heard.event == event && heard.ran == ran; });
  if (same == waiting->end()) return false;
  waiting->erase(same);
  return true;
}

// Our own notice is passed over, since RunNow runs the script here anyway.
void HearRan(RoomPlayer* by, const std::string& event) {
  if (by != Net::Me() && !Take(event, false)) waiting->push_back({event, Clock::RealTime(), true, {}});
}

void RunNow(const std::string& event, const Action<>& run) {
  if (Net::Online()) Net::Notice(SayRan, event);
  run();
}

void TakeOver() {
  if (!ScriptAuthority::RunsRoomScripts()) return;
  // The list is emptied before the loop, because a script that runs here may call Once and add to
  // it. Age is tested again, since old entries leave the list only when Take is called.
  for (const Heard& heard : std::exchange(*waiting, {})) {
    if (!heard.ran && Clock::RealTime() - heard.at <= RemembersFor) RunNow(heard.event, heard.run);
  }
}

// ---- once for a person

struct Had {
  std::string event;
  int32_t start = 0;
  FIELDS(event, start)
};
PerRoom<std::set<std::string>> mine;  // what the deciding device is being told

const std::string Prefix = "had.";  // of the room

// The beginning shared by all keys of one person, which lets Forget find them together. With
// "had." and 10 digits here and 12 more for the event, a full key has 26 characters.
std::string KeysOf(const RoomPlayer* who) {
  constexpr size_t Enough = 10;
  return Prefix + Text::Hex(Hash::Sha1(Net::AccountOf(who))).substr(0, Enough);
}

std::string KeyOf(const std::string& event, const RoomPlayer* who) {
  constexpr size_t Enough = 12;
  return KeysOf(who) + Text::Hex(Hash::Sha1(event)).substr(0, Enough);
}

// Gathers all changes first, so that the room's info is set once and not at all when nothing
// matches.
void Forget(std::string_view prefix) {
  RoomTable changes;
  for (const auto& [key, start] : Net::RoomInfoStartingWith(prefix)) changes[RoomKey(key)] = RoomValue();
  if (!changes.empty()) Net::SetRoomInfo(changes);
}

// The message names no person: the key is made from its sender.
void Note(RoomPlayer* by, const Had& had) { Net::SetRoomInfo(KeyOf(had.event, by), std::to_string(had.start)); }

}  // namespace

void RoomRuns::Boot() {
  Net::OnNotice(SayRan, &HearRan, &Net::Anybody);
  Net::OnRequest(AskHad, &Note, &Net::Anybody);
  Net::MasterChanged->Listen(Action<>(&TakeOver));
  Quelt::Creator::PlayValues::RoomForgets->Listen(
      Action<const RoomPlayer&>([](const RoomPlayer& player) { Forget(KeysOf(&player)); }));
}

void RoomRuns::Once(const std::string& event, Action<> run) {
  if (ScriptAuthority::Away.Get()) return;
  // Must come before the question of who decides: if another device has run the event already,
  // this one must not run it again, even as the new master.
  if (Take(event, true)) return;
  if (ScriptAuthority::RunsRoomScripts())
    RunNow(event, run);
  else
    waiting->push_back({event, Clock::RealTime(), false, std::move(run)});
}

void RoomRuns::ForgetFirstTimes() { Forget(Prefix); }

bool RoomRuns::FirstTime(const std::string& event, int32_t start, const RoomPlayer* who) {
  const std::string key = KeyOf(event, who), number = std::to_string(start);
  // Only the same start counts as known. With "3" stored, start 3 is old news and start 4 is a
  // first time again.
  if (Net::RoomInfo(key) == number) return false;
  if (ScriptAuthority::RunsRoomScripts()) {
    Net::SetRoomInfo(key, number);
    return true;
  }
  // Until the room's info shows the entry, this set answers for it, so a second question in the
  // meantime gets false.
  if (!mine->insert(key + number).second) return false;
  Net::Request(AskHad, Had{event, start});
  return true;
}
