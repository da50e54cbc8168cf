/*
 * Stores the lab's live values with the service in two ways. As it was left: slow ticks look
 * whether it is time and this device may act; the first look in a room reads the stored state,
 * later ones send the parts whose marks differ from those in the room's info. By name: Ask sends a
 * numbered request, the deciding device saves or restores, and Hear matches the answer to the
 * waiting callback. Both ways share Objects and Show, which turn room times into ages and back.
 * `keeping` lets only one exchange of the first way run at a time.
 */
#include "app/lab/core/LabState.h"

#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/lab/core/LabBatch.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabPlaces.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/core/LabScene.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "base/PerRoom.h"
#include "base/Text.h"
#include "base/data/Hash.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Interactables {

using Api = Creator::QueltCreatorApi;
using Net = Creator::QueltCreatorNet;
using Creator::QueltPlayers;

namespace {

constexpr const char *Kept = "lab.kept", *Save = "lab.save", *Restore = "lab.restore", *Answer = "lab.answer";
constexpr double RetryAfter = 5;  // seconds

PerRun<std::map<std::string, LabState::Shift>> timed;     // by state
PerRun<std::map<std::string, LabState::Keeper>> keepers;  // by name

std::string SceneId() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const std::string id = maker && maker->myTP ? maker->myTP->Id.value_or("") : "";
  // An id of "0" counts as no scene, like a missing maker or id. MayKeep then refuses, so nothing
  // is kept under it.
  return id == "0" ? "" : id;
}

// ---- what stands there

void ShiftTimes(Json& live, double by) {
  for (const auto& [state, shift] : timed.Get()) {
    // Live values have states under the prefix "s.", which the registered names lack. A state that
    // is missing or null has no time to move.
    if (auto found = live.find("s." + state); found != live.end() && !found->is_null()) shift(*found, by);
  }
}

// Rights that scripts give end with the session.
Json ToKeep(const LabObject& lab) {
  Json live = Json::object();
  for (const auto& [key, value] : lab.LiveValues().items()) {
    if (!key.starts_with(LabObject::Allowed)) live[key] = value;
  }
  return live;
}

// Times are told as "12 seconds ago".
Json Objects() {
  Json objects = Json::object();
  for (const LabObject* lab : LabObject::Present()) {
    if (lab->Id().empty() || lab->IsAsSetUp()) continue;
    Json live = ToKeep(*lab);
    // This shifts the copy from ToKeep; the object's own values stay in room time.
    ShiftTimes(live, -LabNet::Clock());
    objects[lab->Id()] = std::move(live);
  }
  return objects;
}

Json StateOf(Json objects) { return {{"v", 1}, {"objects", std::move(objects)}, {"stations", Json::object()}}; }

enum class Over { Everything, Untouched };  // what play has changed meanwhile stays

void Show(const Json& state, Over over) {
  const Json& objects = PartOf(state, "objects");
  LabBatch batch;
  for (LabObject* lab : LabObject::Present()) {
    if (lab->Id().empty() || (over == Over::Untouched && !lab->IsAsSetUp())) continue;
    // An object that the state doesn't name gets empty values, so with Over::Everything it loses
    // what play has given it.
    Json live = PartOf(objects, lab->Id());
    if (!live.is_object()) live = Json::object();
    // A time of 88 on a room clock of 100 was kept as -12. Where the clock now shows 30 it becomes
    // 18, which is again 12 seconds ago.
    ShiftTimes(live, LabNet::Clock());
    if (live != lab->LiveValues()) lab->RestoreLive(std::move(live));
  }
  batch.Send();
}

// ---- as it was left

PerRun<int> rooms;
struct Keeping {
  int room = ++rooms.Get();           // an answer that comes after one has left it says nothing about the next
  bool busy = false, failed = false;  // the last time it was kept
  double next = 0;
  double leavesUntil = -1000;  // somebody who leaves waits for it until then
  size_t version = 0;          // of what the keepers have
};
PerRoom<Keeping> keeping;

// The kept state, part by part, since another room may keep other parts of the same lab: "objects" and "12", "boards"
// and "7". The room remembers a mark of each part that is kept as it stands here.
using Marks = std::map<std::pair<std::string, std::string>, std::string>;

Marks ReadMarks() {
  Marks marks;
  // Info that can't be read gives no marks. The next look then takes each part for a changed one
  // and sends it.
  const Json read = ReadJson(Net::RoomInfo(Kept)).OrDefault();
  if (!read.is_object()) return marks;
  for (const auto& [sort, parts] : read.items()) {
    if (!parts.is_object()) continue;
    // A mark that isn't text becomes "", which no hash equals, so its part is sent again.
    for (const auto& [id, mark] : parts.items()) marks[{sort, id}] = AsText(mark).value_or("");
  }
  return marks;
}

// Once the lab itself is no longer kept, the service has nothing of it.
void WriteMarks(const Marks& marks) {
  Json all = Json::object();
  for (const auto& [part, mark] : marks) {
    if (part.first != "objects" || LabScene::Settings().keepState) all[part.first][part.second] = mark;
  }
  Net::SetRoomInfo(Kept, WriteJson(all));
}

Json Others() {
  Json others = Json::object();
  for (const auto& [name, keeper] : keepers.Get()) {
    if (Json kept = keeper.capture(); !kept.is_null()) others[name] = std::move(kept);
  }
  return others;
}

// They stay the same as long as nothing changes, though time passes.
Marks MarksOf(const Json& others) {
  // A hash keeps the room's info short, however much a part holds.
  const auto mark = [](const Json& value) { return std::to_string(Hash::OfText(WriteJson(value))); };
  Marks marks;
  for (const auto& [name, kept] : others.items()) {
    for (const auto& [id, part] : kept.items()) marks[{name, id}] = mark(part);
  }
  if (!LabScene::Settings().keepState) return marks;
  for (const LabObject* lab : LabObject::Present()) {
    // The mark is taken of the values in room time. The ages that Objects tells grow with every
    // second and would make each look find a change.
    if (!lab->Id().empty() && !lab->IsAsSetUp()) marks[{"objects", lab->Id()}] = mark(ToKeep(*lab));
  }
  return marks;
}

// Parts that play had changed before the stored state came.
std::set<std::pair<std::string, std::string>> Touched() {
  std::set<std::pair<std::string, std::string>> touched;
  const Json others = Others();
  for (const auto& [name, kept] : others.items()) {
    for (const auto& [id, part] : kept.items()) {
      if (!part.empty()) touched.emplace(name, id);
    }
  }
  for (const LabObject* lab : LabObject::Present()) {
    if (!lab->IsAsSetUp()) touched.emplace("objects", lab->Id());
  }
  return touched;
}

// Asked after a wait for the service, in which the scene may have changed or another device may
// have begun to decide.
bool Same(const std::string& scene) { return Net::Online() && Net::Decides() && SceneId() == scene; }

// The scene comes by value because the coroutine outlives the call that started it.
Task<> BringBack(std::string scene) {
  const int room = keeping->room;
  const Api::Reply reply = co_await Api::Get("Labs/state/" + scene);
  // `busy` is left alone here: by now `keeping` belongs to another room, which may be waiting for
  // an answer of its own.
  if (keeping->room != room) co_return;
  keeping->busy = false;
  if (!Same(scene)) co_return;
  if (!reply.ok) {
    keeping->next =
        Clock::RealTime() + RetryAfter;  // it may well be there: nothing takes its place before that is known
    co_return;
  }
  const Json& state = PartOf(reply.data, "state");
  // This has to come before Show, after which restored objects couldn't be told from those that
  // play has changed.
  const auto touched = Touched();
  if (LabScene::Settings().keepState) Show(state, Over::Untouched);
  for (const auto& [name, keeper] : keepers.Get()) {
    if (const Json& kept = PartOf(state, name); !kept.is_null()) keeper.restore(kept);
  }
  Marks marks = MarksOf(Others());
  // What play had touched isn't stored as it stands here. Without a mark it counts as changed, and
  // the next look sends it.
  std::erase_if(marks, [&](const auto& one) { return touched.contains(one.first); });
  // Even without any marks this writes "{}", so the info is no longer empty and KeepChanges stops
  // asking for the stored state.
  WriteMarks(marks);
}

Task<> KeepNow(std::string scene, Marks marks, Json before, Json state) {
  const int room = keeping->room;
  const Api::Reply reply =
      co_await Api::Post("Labs/state/" + scene, {{"before", std::move(before)}, {"state", std::move(state)}});
  if (keeping->room != room) co_return;
  keeping->busy = false;
  keeping->failed = !reply.ok && reply.status != 403;  // then it is up to somebody else
  // Marks are written only once the service has the parts. After a failure the old ones stay, and
  // the next look finds the same differences again.
  if (reply.ok && Same(scene))
    WriteMarks(marks);
  else if (!reply.ok)
    Log::Warning("[Lab] What stands here could not be kept: " + reply.reason);
}

// Saves a new drawing soon, and the next one as well.
void LookSooner() {
  Keeping& now = keeping;
  size_t version = 0;
  for (const auto& [name, keeper] : keepers.Get()) {
    // Folds all versions into one number, in the order of the names: 2 and 5 give 2 * 31 + 5 = 67,
    // and when the second becomes 6, 68.
    if (keeper.version) version = version * 31 + keeper.version();
  }
  // The earlier time wins, so somebody who goes on drawing doesn't push the save away with every
  // stroke.
  if (std::exchange(now.version, version) != version)
    now.next = std::min(now.next, Clock::RealTime() + LabState::KeepSoon);
}

bool MayKeep() {
  // The order matters: a scene id that isn't empty proves that there is a SceneMaker, which the
  // next line uses unchecked. The scene must be fully loaded, since things still on their way
  // would pass for removed ones.
  return Net::Online() && !Net::Reconnecting && Net::Decides() && !keeping->busy && !SceneId().empty() &&
         SceneMaker::Instance->IsSceneFullyLoaded && !(*Net::NotReady)();
}

void KeepChanges() {
  Keeping& now = keeping;
  const std::string scene = SceneId();
  Json others = Others();
  if (!LabScene::Settings().keepState && others.empty()) return;
  // Empty info means that nobody has read the stored state for this room yet. It has to be brought
  // back first, or the bare scene would be sent in its place.
  if (Net::RoomInfo(Kept).empty()) {
    now.busy = true;
    BringBack(scene).Forget();
    return;
  }
  now.next = Clock::RealTime() + LabState::KeepEvery;
  const Marks marks = MarksOf(others);
  const Marks known = ReadMarks();
  // Everything is stored as it stands, so an earlier failure no longer matters.
  if (marks == known) {
    now.failed = false;
    return;
  }
  // `state` will carry the parts that are new or changed, `before` those that were kept and are
  // gone. If 7 and 12 were kept, 7 is the same, 12 is gone and 15 is new, the objects in `state`
  // are 15 alone and those in `before` are 12 alone.
  Json state = StateOf(LabScene::Settings().keepState ? Objects() : Json::object()), before = Json::object();
  for (auto& [name, kept] : others.items()) state[name] = std::move(kept);
  for (const auto& [part, mark] : marks) {
    // Naming the sort is enough to create it, as a null that is made an empty object further down.
    before[part.first];
    const auto same = known.find(part);
    // A part with the mark it had is left out, so a post carries only differences.
    if (same != known.end() && same->second == mark) state[part.first].erase(part.second);
  }
  for (const auto& [part, mark] : known) {  // what isn't here any more
    if (marks.contains(part)) continue;
    before[part.first][part.second] = Json::object();
    if (!state.contains(part.first)) state[part.first] = Json::object();
  }
  for (const auto& [sort, parts] : state.items()) {
    if (parts.is_object()) before[sort];  // what isn't here at all stays: another room may have kept it
  }
  for (Json& parts : before) {
    if (parts.is_null()) parts = Json::object();
  }
  now.busy = true;
  // `busy` is set before the start, so no second post can begin until KeepNow has its answer.
  KeepNow(scene, marks, std::move(before), std::move(state)).Forget();
}

void OnSlowTick() {
  LookSooner();
  if (Clock::RealTime() >= keeping->next && MayKeep()) KeepChanges();
}

// The last changes may be younger than a look. Nobody waits long for them: they also arrive later, unless the program
// ends.
bool KeepsBeforeLeaving() {
  constexpr double Patience = 2, Pause = 10;  // seconds
  const double now = Clock::RealTime();
  if (now > keeping->leavesUntil + Pause) {
    // Asked first at 100, it may hold somebody up until 102. From then until 112 it says no at
    // once, and after that a new wait may begin.
    keeping->leavesUntil = now + Patience;
    keeping->failed = false;  // it is tried once more
  }
  if (now > keeping->leavesUntil) return false;
  // With empty info KeepChanges would only fetch the stored state, which is no reason to hold
  // anybody up. After a failure there is no further try within the same wait.
  if (MayKeep() && !keeping->failed && !Net::RoomInfo(Kept).empty()) KeepChanges();
  return keeping->busy;
}

// Whoever is alone there takes along what couldn't be kept.
size_t CountUnkept() {
  const JoinedRoom* room = Multiplayer::Client().room();
  // With others in the room it counts as nothing lost, even after a failure.
  return room && room->players.size() == 1 && (keeping->failed || keeping->busy) ? 1 : 0;
}

Task<bool> KeepAgain() {
  if (MayKeep()) KeepChanges();
  // A save that was already under way is waited for as well: MayKeep refuses a second one, but
  // `busy` still holds.
  for (const double until = Clock::RealTime() + UnsavedWork::LongestSave; keeping->busy && Clock::RealTime() < until;)
    co_await NextFrame();
  const bool kept = !keeping->busy && !keeping->failed;
  if (!kept)
    UI::QueltToasts::ShowKeyWith("tools.saveFailed", UI::ToastKind::Error,
                                 {UI::QueltLoc::Get("tools.saveWhy.offline")});
  co_return kept;
}

// ---- by name: whoever wants it asks the device that decides, and hears what came of it

struct ValueWish {
  int number = 0;
  std::string name;
  FIELDS(number, name)
};
struct Outcome {
  int number = 0;
  bool done = false;
  FIELDS(number, done)
};
PerRun<std::map<int, LabState::Done>> askedValues;
PerRun<int> lastWish;

void Ask(const char* what, const std::string& name, LabState::Done done) {
  const int number = ++lastWish.Get();
  // The callback is stored before the request goes out, so an answer can't come too early for it.
  askedValues.Get()[number] = std::move(done);
  Net::Request(what, ValueWish{number, name});
}

void Hear(RoomPlayer*, const Outcome& outcome) {
  const auto found = askedValues->find(outcome.number);
  // The number may be gone already, when a change of the deciding device has answered it with
  // false.
  if (found == askedValues->end()) return;
  const LabState::Done done = std::move(found->second);
  // Taken out before the callback runs, which may itself ask for something and so change the map.
  askedValues->erase(found);
  (*LabState::Changed)();
  done(outcome.done);
}

void Tell(int32_t actor, Outcome outcome) {
  RoomPlayer* player = Net::WhoIs(actor);
  // Somebody who has left the room in the meantime gets no answer. Offline, the notice goes out
  // without a player.
  if (player || !Net::Online()) Net::Notice(Answer, outcome, player);
}

Task<> SaveFor(int32_t actor, ValueWish wish) {
  std::string name = Text::Trim(wish.name);
  // A name of nothing but spaces counts as none too, since it has been trimmed.
  if (name.empty()) name = Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd HH:mm");
  Json state = StateOf(Objects());
  // A snapshot holds objects and places, whatever the scene says about keeping; the keepers' parts
  // aren't in it.
  state["places"] = LabPlaces::Now();
  const Api::Reply reply =
      co_await Api::Post("Labs/snapshot/" + SceneId(), {{"name", name}, {"state", std::move(state)}});
  Tell(actor, {wish.number, reply.ok});
}

Task<std::optional<std::vector<LabState::Snap>>> ReadList(std::string scene) {
  const Api::Reply reply = co_await Api::Get("Labs/snapshots/" + scene);
  // No list is something else than an empty one: ListFor passes it on as null, while RestoreFor
  // simply finds nothing.
  if (!reply.ok) co_return std::nullopt;
  Reading<std::vector<LabState::Snap>> list = Record::Read<std::vector<LabState::Snap>>(reply.data);
  co_return std::move(list).OrDefault();
}

Task<> RestoreFor(int32_t actor, ValueWish wish) {
  const std::string scene = SceneId();
  const auto list = (co_await ReadList(scene)).value_or(std::vector<LabState::Snap>());
  const LabState::Snap* found = nullptr;
  for (const LabState::Snap& one : list) {
    // The first match in the list wins, by exact id or by name in any case.
    if (!found && (one.id == wish.name || Text::EqualIgnoringCase(one.name, wish.name))) found = &one;
  }
  bool done = false;
  if (found) {
    const Api::Reply reply = co_await Api::Get("Labs/snapshot/" + scene + "/" + found->id);
    const Json& state = PartOf(reply.data, "state");
    // Two waits lie behind this, so scene and decider are checked again before anything in the
    // room is changed.
    done = reply.ok && state.is_object() && SceneId() == scene && Net::Decides();
    if (done) Show(state, Over::Everything);
    if (const Json& places = PartOf(state, "places"); done && places.is_object())
      LabPlaces::Restore(places, LabPlaces::Others::GoHome);
  }
  Tell(actor, {wish.number, done});
}

Task<> ListFor(Action<const std::vector<LabState::Snap>*> done) {
  const auto list = co_await ReadList(SceneId());
  done(list ? &*list : nullptr);
}

Task<> Delete(std::string id, LabState::Done done) {
  // Deleting goes straight to the service from the device that wants it, so it needs neither a
  // number nor an answer from the decider.
  const Api::Reply reply = co_await Api::Post("Labs/deleteSnapshot/" + SceneId() + "/" + id, Json::object());
  (*LabState::Changed)();
  done(reply.ok);
}

}  // namespace

void LabState::HasTimes(std::string state, Shift shift) { timed.Get()[std::move(state)] = shift; }
void LabState::Keep(std::string name, Keeper keeper) { keepers.Get()[std::move(name)] = keeper; }

void LabState::SaveSnapshot(const std::string& name, Done done) { Ask(Save, name, std::move(done)); }
void LabState::RestoreSnapshot(const std::string& idOrName, Done done) { Ask(Restore, idOrName, std::move(done)); }
void LabState::DeleteSnapshot(const std::string& id, Done done) { Delete(id, std::move(done)).Forget(); }
void LabState::List(Action<const std::vector<Snap>*> done) { ListFor(std::move(done)).Forget(); }

void LabState::ClearKept() {
  if (!SceneId().empty()) Api::Post("Labs/clearState/" + SceneId(), Json::object()).Forget();
}

void LabState::Boot() {
  // Only the actor's number goes into the coroutines, and Tell looks the player up again after the
  // wait.
  const auto actor = [](const RoomPlayer* by) { return by ? by->actor : 0; };
  Net::OnRequest(
      Save, [actor](RoomPlayer* by, const ValueWish& wish) { SaveFor(actor(by), wish).Forget(); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"lab_snapshot_save"}); });
  Net::OnRequest(
      Restore, [actor](RoomPlayer* by, const ValueWish& wish) { RestoreFor(actor(by), wish).Forget(); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"lab_snapshot_restore"}); });
  Net::OnNotice(Answer, &Hear, &Net::IsDecider);
  Net::KeepUntilHeard(Answer);
  // The device that was asked is gone: nobody says any more whether it was done.
  Net::MasterChanged->Listen([] {
    // The map is emptied first, so callbacks that ask anew don't disturb the loop, and late
    // answers find nothing.
    for (const auto& [number, done] : std::exchange(askedValues.Get(), {})) done(false);
  });
  LabRunner::SlowTicks->Listen(&OnSlowTick);
  UnsavedWork::Add({.name = "lab", .count = &CountUnkept, .isSaving = &KeepsBeforeLeaving, .save = &KeepAgain});
  LabScene::Changed->Listen(Action<>([] {
    // Not as idle as it looks: WriteMarks drops the marks of objects where the lab isn't kept.
    // Once it is kept again, they are all sent anew.
    if (MayKeep() && !Net::RoomInfo(Kept).empty()) WriteMarks(ReadMarks());
  }));
}

}  // namespace Quelt::Interactables
