#include "app/making/saving/RoomBaseline.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "rooms/wire/UnsavedChanges.h"

namespace {

constexpr std::string_view Prefix = UnsavedChanges::Before;
constexpr double JustNow = 5, ToKnow = 3;  // seconds: by then the room has told what was changed and what is saved

// While the line is down: as it was then.
JoinedRoom* TheRoom() {
  const RoomClient& client = Multiplayer::Client();
  return client.room() ? client.room() : client.MayReturn() ? client.left() : nullptr;
}

std::optional<std::string> IdOf(const RoomKey& key, std::string_view prefix = Prefix) {
  if (!key.text() || !key.text()->starts_with(prefix)) return {};
  return key.text()->substr(prefix.size());
}

// Who has changed an element since it was saved.
std::vector<std::string> PeopleAt(const std::string& id) {
  JoinedRoom* room = Multiplayer::Client().room();
  const std::string* names = room ? room->properties.Get<std::string>(UnsavedChanges::By + id) : nullptr;
  return names ? Text::Split(*names, "\n") : std::vector<std::string>();
}

std::shared_ptr<IQueltRecord> Read(const IQueltRecord* like, const std::string& record) {
  const ElementKind* kind = like ? ElementKind::Of(*like) : nullptr;
  return (kind ? *kind : ElementKind::Named("")).record->read(record);
}

// Whether its makers have changed or removed it since. Nobody knows where nothing is said.
bool Differs(const std::string& id, const std::string& before) {
  if (before.empty()) return false;
  const RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
  if (!element) return QueltRemovedObjects::WasRemoved(id);
  const auto now = QueltObjectRecord::Capture(*element), then = now ? Read(now.get(), before) : nullptr;
  return then && QueltObjectRecord::Diff(*then, *now);
}

std::string Saved(const std::string& id) {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const IQueltRecord* record = maker ? maker->FindObjectDataByApiID(id) : nullptr;
  return record ? SavedElement::Write(*record) : "";
}

}  // namespace

void RoomBaseline::OnCreate() {
  Instance = this;
  RuntimeMadeObject::Changing->Listen(this, &RoomBaseline::Hear);
  RuntimeMadeObject::Deleting->Listen(this, &RoomBaseline::Hear);
  RuntimeMadeObject::Placed->Listen(this, &RoomBaseline::HearPlaced);
  QueltNetworkTransform::Moving->Listen(this, &RoomBaseline::HearMove);
  QueltSceneChanges::BaselineChanged->Listen(this, &RoomBaseline::HearSaved);
  Multiplayer::Client().RoomPropertiesChanged.Listen(this, &RoomBaseline::HearRoom);
  Multiplayer::Client().RoomLeft.Listen(this, &RoomBaseline::HearLeft);
  Multiplayer::Client().RoomJoined.Listen(this, &RoomBaseline::HearReturn);
}

// Once we are back, what it was to hear meanwhile goes out again.
void RoomBaseline::HearLeft() {
  const auto told = Multiplayer::Client().MayReturn() ? told_ : std::map<std::string, std::string>();
  ForgetAll();
  told_ = told;
}

// The room hears only now of what was changed while the line was down.
void RoomBaseline::HearReturn() {
  told_.clear();
  settled_.clear();
  for (auto& [id, at] : touched_) at = Clock::RealTime();
}

void RoomBaseline::ForgetAll() {
  told_.clear();
  marked_.clear();
  noted_.clear();
  touched_.clear();
  settled_.clear();
  unsure_.clear();
  perhaps_.clear();
}

const std::string* RoomBaseline::Known(const std::string& id) const {
  const JoinedRoom* room = TheRoom();
  if (!room || (room == Multiplayer::Client().left() && settled_.contains(id))) return nullptr;
  return room->properties.Get<std::string>(std::string(Prefix) + id);
}

std::string RoomBaseline::Kept(const std::string& id) const {
  if (const std::string* record = Known(id)) return *record;
  if (auto told = told_.find(id); told != told_.end()) return told->second;
  auto unsure = unsure_.find(id);
  if (unsure != unsure_.end() && !unsure->second.before.empty()) return unsure->second.before;
  // Without a room only this device knows.
  return unsure != unsure_.end() || !Multiplayer::Client().room() ? Saved(id) : "";
}

std::shared_ptr<IQueltRecord> RoomBaseline::Before(const RuntimeMadeObject& element) const {
  if (const std::string record = Kept(element.objectApiID); !record.empty())
    return Read(element.objectData.get(), record);
  // Somebody has just changed it, and the room doesn't say so yet.
  return QueltSceneChanges::Ensure().BeforeItChanged(element);
}

std::shared_ptr<IQueltRecord> RoomBaseline::BeforeRemoval(const IQueltRecord& saved) const {
  const std::string record = Kept(*saved.randomNumber);
  return record.empty() ? nullptr : Read(&saved, record);
}

// ---- what changes here

void RoomBaseline::Hear(RuntimeMadeObject& element) {
  if (!quiet_.Get()) (*Changing)(element);
  Keep(element);
}

void RoomBaseline::Keep(RuntimeMadeObject& element) {
  const std::string& id = element.objectApiID;
  if (quiet_.Get() || !(QueltSceneChanges::BelongsToScene(element) || element.isSceneEnvironment)) return;
  touched_[id] = Clock::RealTime();
  NoteMe(id);
  WaitAgain();
  if (marked_.contains(id) || unsure_.contains(id)) return;  // again and again during a drag
  if (Known(id)) {
    marked_.insert(id);
    return;
  }
  if (auto before = QueltObjectRecord::Capture(element)) Remember(id, SavedElement::Write(*before));
}

void RoomBaseline::HearPlaced(RuntimeMadeObject& element) {
  element.WhenKnown({this, [this, made = Ref(element)] {
                       if (!made || quiet_.Get()) return;
                       (*Changing)(*made);
                       if (QueltSceneChanges::BelongsToScene(*made)) NoteMe(made->objectApiID);
                     }});
}

// Whoever saves or discards the work of others wants to know it.
void RoomBaseline::NoteMe(const std::string& id) {
  if (!Multiplayer::Client().room() || !noted_.insert(id).second) return;
  std::vector<std::string> people = PeopleAt(id);
  const std::string& me = Multiplayer::Client().me().nickname;
  if (me.empty() || std::ranges::count(people, me)) return;
  people.push_back(me);
  Multiplayer::Client().SetRoomProperties({{UnsavedChanges::By + id, Text::Join(people, "\n")}});
}

std::vector<std::string> RoomBaseline::OthersAt(const std::string& id) {
  std::vector<std::string> people = PeopleAt(id);
  std::erase(people, Multiplayer::Client().me().nickname);
  return people;
}

void RoomBaseline::HearMove(QueltNetworkTransform& thing) {
  if (auto* element = thing.node().Get<RuntimeMadeObject>()) Keep(*element);
}

void RoomBaseline::Remember(const std::string& id, std::string before) {
  Multiplayer::Client().SetRoomProperties({{std::string(Prefix) + id, before}});
  told_[id] = std::move(before);
  marked_.insert(id);
}

void RoomBaseline::LetGo() {
  const JoinedRoom* room = Multiplayer::Client().room();
  if (room && room->players.size() == 1 && ScenePermissionService::Instance().MayEditScene())
    Multiplayer::Client().SetRoomProperties({{UnsavedChanges::LetGo, true}});
}

void RoomBaseline::WaitAgain() {
  const JoinedRoom* room = Multiplayer::Client().room();
  if (room && room->properties.Find(UnsavedChanges::LetGo))
    Multiplayer::Client().SetRoomProperties({{UnsavedChanges::LetGo, nullptr}});
}

// ---- what is saved

// Without a line as well: the room hears of it later, unless others have changed the same there meanwhile.
void RoomBaseline::Settle(const std::set<std::string>& open) {
  JoinedRoom* room = TheRoom();
  if (!room) return;
  const bool away = room == Multiplayer::Client().left();
  for (const std::string& id : open) {
    auto unsure = unsure_.find(id);
    if (unsure == unsure_.end() || unsure->second.before.empty()) continue;
    Remember(id, unsure->second.before);
    unsure_.erase(unsure);
  }
  // Of the others we know now how they are saved.
  std::erase_if(unsure_, [&](const auto& one) {
    if (open.contains(one.first)) return false;
    KeepRest(one.first, Saved(one.first));
    return true;
  });
  std::set<std::string> changed;
  for (const auto& [key, value] : room->properties) {
    std::optional<std::string> id = IdOf(key);
    if (id && !(away && settled_.contains(*id))) changed.insert(*std::move(id));
  }
  for (const auto& [id, before] : told_) changed.insert(id);  // the room may not have heard of it yet
  RoomTable changes;
  for (const std::string& id : changed) {
    if (open.contains(id)) continue;
    RoomValue& before = changes[std::string(Prefix) + id];
    // Work goes on while something is saved, which may take long.
    const std::string saved = Saved(id);
    const bool goesOn = Differs(id, saved);
    before = goesOn ? RoomValue(saved) : RoomValue();
    if (away) {
      told_.erase(id);
      marked_.erase(id);
      if (goesOn) told_[id] = saved;
    }
    if (away || !goesOn) settled_.insert(id);
  }
  for (const auto& [key, value] : room->properties) {
    const std::optional<std::string> id = IdOf(key, UnsavedChanges::By);
    if (!id || open.contains(*id)) continue;
    const RoomValue* goesOn = changes.Find(RoomKey(std::string(Prefix) + *id));
    if (!goesOn || goesOn->IsNull()) changes[key] = nullptr;
  }
  if (!changes.empty()) Multiplayer::Client().SetRoomProperties(changes);
}

// A thing in somebody's hands moves on while it is saved, so its later pose counts as a change.
void RoomBaseline::HearRoom(const RoomTable& changes) {
  if (changes.Find(UnsavedChanges::EventsChanged)) WaitAgain();
  const double now = Clock::RealTime();
  for (const auto& [key, value] : changes) {
    if (const auto changed = IdOf(key, UnsavedChanges::By); changed && value.IsNull()) noted_.erase(*changed);
    const std::optional<std::string> id = IdOf(key);
    if (!id) continue;
    told_.erase(*id);
    if (!value.IsNull()) continue;
    marked_.erase(*id);
    const bool ours = settled_.erase(*id);
    auto touched = touched_.find(*id);
    if (touched == touched_.end() || now - touched->second >= JustNow) continue;
    // It may have been changed since we saved it. If the room doesn't know at once how it was saved, somebody else who
    // saves now takes the saved state for a newer one, and puts the thing back.
    if (const std::string saved = ours ? Saved(*id) : ""; !saved.empty()) {
      Remember(*id, saved);
      perhaps_[*id] = now + ToKnow;
    } else {
      unsure_[*id] = {now + ToKnow, ""};
    }
  }
  Wake();
}

// There may be several saves before we know.
void RoomBaseline::HearSaved() {
  for (auto& [id, unsure] : unsure_) unsure.before = Saved(id);
}

void RoomBaseline::OnFrame() {
  std::erase_if(unsure_, [this](const auto& one) {
    const auto& [id, unsure] = one;
    if (Clock::RealTime() < unsure.until) return false;
    KeepRest(id, unsure.before.empty() ? Saved(id) : unsure.before);
    return true;
  });
  std::erase_if(perhaps_, [this](const auto& one) {
    const auto& [id, until] = one;
    if (Clock::RealTime() < until) return false;
    if (marked_.contains(id) && !Differs(id, Saved(id)) && marked_.erase(id))
      Multiplayer::Client().SetRoomProperties({{std::string(Prefix) + id, nullptr}});
    return true;
  });
  if (unsure_.empty() && perhaps_.empty()) Rest();
}

void RoomBaseline::KeepRest(const std::string& id, const std::string& before) {
  if (Differs(id, before)) Remember(id, before);
}
