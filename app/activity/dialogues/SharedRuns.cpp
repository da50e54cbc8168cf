/*
 * Holds the runs that this device knows, by id, and passes on to them what the room reports. A run
 * begins in Start on one device. Elsewhere it comes into being when Apply gets its first record,
 * and an empty text takes it out again. OnFrame ticks the drivers, while arrivals, departures and
 * broken lines turn into joins, drops and changes of driver. Most handlers run on all devices
 * alike, and a check of who drives or who decides picks the one that writes. Start and EndDouble
 * keep two live runs from sharing a character.
 */
#include "app/activity/dialogues/SharedRuns.h"

#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/Who.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/network/hub/HubRights.h"
#include "base/Random.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice, UI::ToastKind;

namespace {

PerRun<std::map<std::string, Own<SharedRun>, std::less<>>> runs;
PerRun<std::set<std::string>> withdrawn;  // from here: what the room still says of them is over

// Both need the same character; where there is none, both may go on.
std::string SharedCharacter(const SharedState& one, const SharedState& other) {
  // The names of the speakers don't matter, only who plays them: guide played by baker in one run
  // and host played by baker in the other give baker.
  for (const auto& [speaker, character] : one.cast) {
    for (const auto& [otherSpeaker, taken] : other.cast) {
      if (!character.empty() && character == taken) return character;
    }
  }
  return "";
}

void SayBusy(const std::string& character) {
  const QueltCharacter* busy = QueltCharacter::Get(character);
  PlayNotice::ShowKeyWith("dialogues.shared.busy", ToastKind::Info, {busy ? busy->Name() : ""});
}

}  // namespace

SharedRuns::Runs& SharedRuns::All() { return *runs; }

// Returns a list of its own that holds the runs, so callers may end or remove some while they go
// through it.
std::vector<Own<SharedRun>> SharedRuns::Live() {
  std::vector<Own<SharedRun>> live;
  for (const auto& [id, run] : All()) {
    if (!run->State().HasEnded()) live.push_back(run);
  }
  return live;
}

SharedRun* SharedRuns::Find(std::string_view id) {
  const auto found = All().find(id);
  return found == All().end() ? nullptr : found->second.Get();
}

bool SharedRuns::IsBusy(int32_t actor) {
  return std::ranges::any_of(Live(), [&](const auto& run) { return run->State().Has(actor); });
}

// Also one that has just ended: its last deed comes after that.
bool SharedRuns::IsDrivenBy(const RoomPlayer* player) {
  return player &&
         std::ranges::any_of(All(), [&](const auto& run) { return run.second->State().runner == player->person; });
}

std::vector<RoomPlayer*> SharedRuns::PeopleOf(const std::string& dialogue) {
  std::vector<RoomPlayer*> people;
  for (const auto& [id, run] : All()) {
    if (run->State().dialogue != dialogue) continue;
    for (int32_t actor : run->State().people) {
      if (RoomPlayer* player = Net::WhoIs(actor)) people.push_back(player);
    }
  }
  return people;
}

void SharedRuns::Boot() {
  // Both are open to anybody in the room, so HearStop and HearEvent check for themselves whom they
  // come from.
  Net::OnRequest("dialogue.stop", &HearStop, &Net::Anybody);
  Net::OnNotice("dialogue.event", &HearEvent, &Net::Anybody);
  Net::KeepUntilHeard("dialogue.event");
  Scenes::Kept().Add("QueltSharedDialogues").Add<SharedRuns>();
}

void SharedRuns::OnCreate() {
  Net::RoomChanged->Listen(this, &SharedRuns::HearRoom);
  Net::InRoomChanged->Listen(this, &SharedRuns::HearInRoom);
  Net::PlayerArrived->Listen(this, &SharedRuns::HearArrived);
  Net::PlayerLeft->Listen(this, &SharedRuns::HearLeft);
  Net::AwayChanged->Listen(this, &SharedRuns::HearAway);
  Net::MasterChanged->Listen(this, &SharedRuns::HearMaster);
  Net::PlayerChanged->Listen(this, &SharedRuns::HearPlayer);
  for (auto* changed : {&QueltPlayers::RoleChanged, &QueltPlayers::TeamChanged})
    (*changed)->Listen(this, &SharedRuns::HearGroup);
}

void SharedRuns::OnFrame() {
  // HearRoom and HearInRoom call Wake before they apply a record, so the frames start again with
  // the next run.
  if (All().empty()) return Rest();
  std::vector<Own<SharedRun>> now;
  // Copied first, since a tick may end in a change to the map, which would break a loop over it.
  for (const auto& [id, run] : All()) now.push_back(run);
  for (const Own<SharedRun>& run : now) run->driver().Tick();
}

// ---- starting and stopping

SharedRun* SharedRuns::Start(Setup setup) {
  // Without its first node the run could not get past the start phase, so it isn't begun at all.
  if (!setup.dialogue || !setup.dialogue->Node(setup.dialogue->start)) return nullptr;
  const int32_t me = SharedRun::Me();
  SharedState state{.dialogue = setup.dialogue->id,
                    .version = setup.dialogue->version,
                    .mode = setup.mode,
                    .runner = me,
                    .starter = me,
                    .picker = setup.picker ? setup.picker : me,
                    .late = setup.late,
                    .whom = std::move(setup.whom),
                    .record = setup.record,
                    .since = SharedDriver::Now()};
  for (const auto& [speaker, character] : setup.cast) {
    if (!character.empty()) state.cast[speaker] = character;
  }
  for (const auto& [speaker, player] : setup.roles) state.roles[speaker] = player;
  // Checked before anything is made or published, so a refusal leaves no trace in the room.
  for (const Own<SharedRun>& other : Live()) {
    const std::string busy = SharedCharacter(state, other->State());
    if (busy.empty()) continue;
    SayBusy(busy);
    return nullptr;
  }
  for (int32_t person : setup.people) {
    // Drops repeated numbers and, in a room, those that nobody has. Outside a room there is nobody
    // to look up, and the number is taken as it is.
    if (!state.Has(person) && (!Net::Online() || Net::WhoIs(person))) state.people.push_back(person);
  }
  if (state.people.empty()) return nullptr;  // a run waits for its people: without any it would never end
  // If a host decides for the group, a host has to take part.
  const auto hosts = [](int32_t actor) { return Net::WhoIs(actor) && QueltPlayers::HostsHere(Net::WhoIs(actor)); };
  if (setup.mode == DialogueModes::Host && std::ranges::none_of(state.people, hosts) && !state.Has(me))
    state.people.push_back(me);

  const Own<SharedRun> run = Make<SharedRun>(Secure::HexId().substr(0, 8));
  // Entered before Begin, so that what Publish sets off can find the run by its id, and the room's
  // answer meets this run instead of making a second one.
  All()[run->RunId] = run;
  run->Begin(std::move(state), std::move(setup.dialogue));
  return run.Get();
}

void SharedRuns::Stop(const std::string& dialogue, const std::vector<int32_t>& people) {
  for (const Own<SharedRun>& run : Live()) {
    const auto in = [&](int32_t actor) { return run->State().Has(actor); };
    // One of these people in the group is enough, and the run then stops for everybody in it, not
    // just for them.
    if (run->State().dialogue == dialogue && std::ranges::any_of(people, in)) run->StopForAll();
  }
}

void SharedRuns::HearStop(RoomPlayer* by, const std::string& id) {
  SharedRun* run = Find(id);
  if (!run || run->State().HasEnded()) return;
  // A request without a sender passes. Otherwise it takes the starter of the run or somebody with
  // the right to stop dialogues.
  const bool may = !by || run->State().starter == by->person || QueltPlayers::ByScript(by, {"dialogues_stop"});
  if (!may) return HubRights::Refuse(by, "dialogue.stop");
  // StopForAll first makes this device the runner, because the request may be heard where the run
  // isn't driven.
  run->driver().StopForAll();
}

void SharedRuns::HearEvent(RoomPlayer* by, const Json& content) {
  if (!content.is_array() || content.size() < 2) return;
  const SharedRun* run = Find(AsText(content[0]).value_or(""));
  DialogueRun* here = QueltDialogues::Current();
  // The event counts where the window of this very run is open. Somebody who merely watches, or is
  // in another dialogue, passes over it.
  if (!run || !here || here->Shared() != run) return;
  if (by && by->person != run->State().runner) return;  // only its driver knows
  QueltDialogues::EventFired.Get()(*here, AsText(content[1]).value_or(""));
}

// ---- what the room says

void SharedRuns::Apply(const std::string& id, const std::string& text) {
  // A record that was still on its way when the run was withdrawn would otherwise bring it back to
  // life.
  if (withdrawn->contains(id)) return;
  const auto found = All().find(id);
  if (text.empty()) {
    if (found == All().end()) return;
    // Keeps the run alive past the erase, which may drop the last hold on it, so that Gone can
    // still close the window.
    const Own<SharedRun> gone = found->second;
    All().erase(found);
    return gone->Gone();
  }
  Own<SharedRun> run = found == All().end() ? Make<SharedRun>(id) : found->second;
  All()[id] = run;
  run->Hear(text);
  // Comes after Hear, since the cast of a new run isn't known before.
  EndDouble(*run);
}

// Two people began with the same character at the same moment: the run with the lower id stays. The other never was.
void SharedRuns::EndDouble(SharedRun& run) {
  if (run.State().HasEnded()) return;
  for (const Own<SharedRun>& other : Live()) {
    const std::string character = other == &run ? "" : SharedCharacter(run.State(), other->State());
    if (character.empty()) continue;
    // Each device compares the same two ids and so names the same loser without asking: of 1c and
    // 9f, the run 9f goes.
    SharedRun& later = run.RunId < other->RunId ? *other : run;
    if (later.State().starter == SharedRun::Me()) SayBusy(character);
    // The others leave the run alone until the empty value of its driver reaches them.
    if (!later.driver().IsMine()) continue;
    const std::string id = later.RunId;
    Net::SetRoomInfo(SharedRun::Prefix + id, RoomValue());
    // Must come before the id is entered in withdrawn: Apply returns at once for ids in that set,
    // and the run would stay in the map.
    Apply(id, "");
    withdrawn->insert(id);
    // The run just heard is gone itself, so there is nothing left to compare with the others.
    if (&later == &run) return;
  }
}

void SharedRuns::HearRoom(const RoomTable& changes) {
  for (const auto& [key, value] : changes) {
    // Other parts of the program keep their values in the same table. From the key dl.1c2d the id
    // 1c2d is left.
    if (!key.text() || !key.text()->starts_with(SharedRun::Prefix)) continue;
    Wake();
    Apply(key.text()->substr(std::string_view(SharedRun::Prefix).size()), value.Or<std::string>(""));
  }
}

void SharedRuns::HearInRoom(bool in) {
  // Coming back into the same room keeps the runs, so that talks go on after a broken line.
  // Leaving, or entering as a newcomer, drops them.
  if (!in || !Net::Rejoined) {
    All().clear();  // first: nobody has to hear that one leaves
    DialogueRun* current = QueltDialogues::Current();
    if (current && current->State() != DialogueRun::Phase::Ended) current->Stop();
  }
  if (!in) return;
  Wake();
  const auto now = Net::RoomInfoStartingWith(SharedRun::Prefix);
  // Goes through a copy, because Apply erases from the map. What the room no longer holds ended
  // while the line was down.
  for (const auto& [id, run] : Runs(All())) {
    if (std::ranges::none_of(now, [&](const auto& entry) { return entry.first == SharedRun::Prefix + id; }))
      Apply(id, "");
    else
      run->driver().Returned();
  }
  for (const auto& [key, text] : now) Apply(key.substr(std::string_view(SharedRun::Prefix).size()), text);
  // Last, because the records just applied say who drives each run.
  TakeOrphans();
}

// ---- people

// Whoever comes back goes on with their own talk. Newcomers join one alone: of those that are for them, the one that
// most people are in.
SharedRun* SharedRuns::For(const RoomPlayer& newcomer) {
  SharedRun* largest = nullptr;
  for (const Own<SharedRun>& run : Live()) {
    const SharedState& state = run->State();
    // Decides at once, whatever late and whom say: those two are for newcomers.
    if (state.Has(newcomer.person) || std::ranges::count(state.gone, newcomer.person)) return run.Get();
    const bool isForThem = state.whom.empty() || Interactables::Who::Allows(state.whom, &newcomer);
    // Of runs with 3 and 5 people, the one with 5 is taken. Between equals the first in the order
    // of ids stays, so the devices agree.
    if (state.late && isForThem && (!largest || state.people.size() > largest->State().people.size()))
      largest = run.Get();
  }
  return largest;
}

void SharedRuns::HearArrived(RoomPlayer& player) {
  SharedRun* run = For(player);
  // Every device finds the run, but just its driver writes the newcomer in.
  if (run && run->driver().IsMine()) run->driver().Join(player.person);
}

// Somebody who has just come may be given their team only now.
void SharedRuns::HearGroup(RoomPlayer* player, const std::string&) {
  if (!player || IsBusy(player->person)) return;
  SharedRun* run = For(*player);
  // A run open to everybody took them when they arrived, so a change of team matters just for runs
  // with a whom. Whoever has left the talk isn't pulled back in by it.
  if (run && !run->State().whom.empty() && !run->HasLeft(player->person)) HearArrived(*player);
}

// They may be back already, with a new line.
void SharedRuns::HearLeft(RoomPlayer& player) {
  if (!Net::WhoIs(player.person)) {
    // Takes effect on the device that drives. If the driver itself has left, TakeOver sorts out
    // the people instead.
    for (const Own<SharedRun>& run : Live()) run->driver().Drop(player.person, true);
  }
  TakeOrphans();
}

void SharedRuns::HearAway(RoomPlayer&) {
  // First, so that the cards below already show a run that has its new driver.
  TakeOrphans();
  for (const Own<SharedRun>& run : Live()) run->ShowPicks();
}

// A run goes on as soon as its driver's line is down.
void SharedRuns::TakeOrphans() {
  // One device decides in the room, so two never claim the same run. With its own line down it
  // can't tell who is really gone.
  if (!Net::Decides() || Net::Reconnecting) return;
  for (const Own<SharedRun>& run : Live()) {
    if (!SharedRun::IsHere(run->State().runner)) run->driver().TakeOver();
  }
}

void SharedRuns::HearPlayer(RoomPlayer* player, const RoomTable& changes) {
  const bool left = changes.Find(std::string_view(SharedRun::LeftKey));
  // A continue needs no handling here, as the driver looks for it with each frame in TickLine.
  if (!left && !changes.Find(std::string_view(SharedRun::PickKey))) return;
  for (const Own<SharedRun>& run : Live()) {
    // Without leave to return, so they aren't noted in gone and a later arrival doesn't bring them
    // back as one of the group.
    if (left && player && Net::Info(player, SharedRun::LeftKey) == run->RunId) run->driver().Drop(player->person);
    run->ShowPicks();
  }
}

}  // namespace Quelt::Creator
