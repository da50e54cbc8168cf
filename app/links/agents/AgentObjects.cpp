/*
 * Applies a batch of an agent's changes to the open room and to the state that counts as saved.
 * The constructor does the latter first, by changing copies of the saved records, and claims the
 * elements that are to move. Then Spawn, Update and Remove do the same to what stands in the room,
 * under AsSaved, or through the spawner for new elements. Update and the saved records share
 * Change, so both get the same values. Waits for missing, held or departing elements draw on three
 * budgets that belong to the batch. Hear ends it and must receive the object itself.
 */
#include "app/links/agents/AgentObjects.h"

#include "app/backend/records/ToolBoxBTN.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/state/MovedByHand.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneRecords.h"
#include "app/making/saving/SceneSaver.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Mcp {

namespace {

// Used to space out spawns: with 10 people in the room, one spawn is followed by a wait of 10 * 3
// / 300 = 0.1 seconds.
constexpr float MessagesPerSecond = 300, MessagesPerSpawn = 3;

// While one of these lives, changes count as saved, and undo doesn't know them. Never hold it across a wait: people's
// own changes would be lost to both.
struct AsSaved {
  RoomBaseline::Quietly saved;
  QueltEditRecorder::Quietly unrecorded;
};

// Ties the type name that an agent sends to the element kind whose reader understands its data.
struct RecordType {
  std::string_view name, kind;
};
constexpr RecordType RecordTypes[] = {{"TPDocument", "myobject"}, {"TPTexte", "mytext"},
                                      {"Lumiere", "mylight"},     {"TPCamera", "mycamera"},
                                      {"TPCharacter", "mychar"},  {"ElementsEnvironnement", "myenv"}};
// The order matters, as a kind may also be sent as its index here: 0 is "myobject", 5 is
// "mylight", 11 is "myspawnpoint". New kinds belong at the end.
constexpr std::string_view ObjectKinds[] = {"myobject", "myimage", "myvideo", "myaudio", "mycamera",    "mylight",
                                            "mytext",   "mychar",  "myenv",   "PDF",     "UnityObject", "myspawnpoint"};

bool IsObjectKind(const Json& value) {
  if (const auto number = AsWhole(value)) return *number >= 0 && *number < std::ssize(ObjectKinds);
  const std::string name = AsText(value).value_or("");
  return std::ranges::any_of(ObjectKinds, [&](std::string_view kind) { return Text::EqualIgnoringCase(kind, name); });
}

// As records write it. Whatever isn't known is a sun.
std::string LampType(const std::string& name) {
  // The spelling of the list is returned, not that of the caller: "spotlight" becomes "SpotLight".
  for (const char* known : {"SpotLight", "PointLight", "RectAreaLight"}) {
    if (Text::EqualIgnoringCase(known, name)) return known;
  }
  return "DirectionalLight";
}

// Whether there is still time for another frame.
bool Spend(double& left, double& since) {
  // Takes the time since the last call from a budget that outlives the caller's wait. If one
  // search uses 2 of 3 seconds, the next has 1 left. So a batch with many missing elements doesn't
  // wait the full time for each.
  const double now = Clock::RealTime();
  left -= now - std::exchange(since, now);
  return left > 0;
}

}  // namespace

// ---- what is saved

AgentObjects::AgentObjects(const Json& changes) {
  NoteAsSaved(changes);
  // Their owners give them away while the first changes are made.
  for (const Json& change : changes) {
    // Only a change that moves something needs ownership. Claiming here lets the hand-over run
    // while earlier changes are applied, so TakeOwnership has less to wait for.
    if (TextOf(change, "op") != "update" || !Moves(change)) continue;
    const RuntimeMadeObject* element = QueltKeptObject::Find(TextOf(change, "id"));
    auto* target = element ? element->node().Get<QueltEditTarget>() : nullptr;
    if (target && !target->CanWrite()) target->Claim();
  }
}

// First of all, so that nothing which is done here looks like a change that somebody still has to save.
void AgentObjects::NoteAsSaved(const Json& changes) {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !maker->myTP || !SceneSaver::Instance) return;
  // Works on a copy of the saved scene, which is handed over in one piece below, and only if
  // something in it has changed.
  SceneRecords saved(TP(*maker->myTP));
  bool any = false;
  for (const Json& change : changes) {
    const std::string kind = TextOf(change, "op"), id = TextOf(change, "id");
    std::string why;
    std::shared_ptr<IQueltRecord> record;
    if (kind == "spawn") {
      // A reason for failure is dropped here, because Spawn reads the same change again and
      // reports it.
      record = ReadRecord(change, why);
    } else if (const IQueltRecord* stored = saved.Find(id); stored && kind == "update") {
      // The first entry for an id stays, so with two updates of one element this still holds its
      // settings from before both. MergedProps needs those.
      propsBefore_.try_emplace(id, stored->RecordProps());
      record = stored->Copy();
      Change(*record, change);
    } else if (stored && kind == "remove") {
      saved.Remove({id});
      any = true;
    }
    if (!record) continue;
    saved.Put(*record);
    any = true;
  }
  if (!any) return;
  SceneSaver::Instance->UseOthersSave(std::move(saved).Take());
  // Until the room has them too, they would all look like changes that somebody still has to save. A merge reads those.
  if (std::ranges::none_of(changes, [](const Json& change) { return TextOf(change, "op") == "merge"; }))
    QueltSceneChanges::Ensure().Pause(this);
}

Task<> AgentObjects::Hear(Own<AgentObjects> changed) {
  // The parameter looks unused, but it keeps the object alive until the spawner has heard
  // everything. The pause of the scene's changes was asked for in this object's name.
  if (BundleSpawner::Instance) co_await BundleSpawner::Instance->HearAll();
}

std::shared_ptr<IQueltRecord> AgentObjects::ReadRecord(const Json& change, std::string& why) {
  // Type, kind and data are checked in this order, and the first that fails gives the reason. The
  // kind is only checked for being known: the reader is chosen by the type.
  const auto* type = std::ranges::find(RecordTypes, TextOf(change, "type"), &RecordType::name);
  if (type == std::end(RecordTypes)) {
    why = "Unknown record type.";
  } else if (!IsObjectKind(PartOf(change, "kind"))) {
    why = "Unknown object kind.";
  } else if (const Json& data = PartOf(change, "data"); data.is_object()) {
    if (auto record = ElementKind::Named(type->kind).record->read(WriteJson(data))) {
      // The id of the change replaces whatever the data carries, so that later changes and the
      // room speak of the same element.
      record->randomNumber = TextOf(change, "id");
      record->isActive = true;  // whatever it says, all of a scene is placed active
      // Link and name only fill gaps: a file or name that the data already has stays.
      if (const std::string link = TextOf(change, "link"); !link.empty() && QueltObjectRecord::FileOf(*record).empty())
        QueltObjectRecord::SetFile(*record, link);
      if (record->RecordName().empty()) record->SetRecordName(TextOf(change, "name"));
      return record;
    }
  }
  if (why.empty()) why = "Its data is no record of that type.";
  return nullptr;
}

// ---- placing

Task<std::string> AgentObjects::Spawn(Json change) {
  const std::string id = TextOf(change, "id");
  if (id.empty()) co_return "It has no id.";
  double since = Clock::RealTime();
  // An element that is still being deleted blocks its id, so this waits for it to go. One that is
  // there to stay means that the spawn has already happened, which counts as success. It is looked
  // up again in each round, because the pointer may not outlast a frame.
  for (const RuntimeMadeObject* old = nullptr; (old = RuntimeMadeObject::WithId(id));) {
    if (!old->beingDeleted) co_return "";
    if (!Spend(leaving_, since))
      co_return "The old one could not be taken out of the room: it shows the change when the room next opens.";
    co_await NextFrame();
  }
  std::string why;
  const std::shared_ptr<const IQueltRecord> record = ReadRecord(change, why);
  if (!record) co_return why;
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker) co_return "The room is not ready.";
  QueltRemovedObjects::Forget(id);
  const Ref<Node> made = co_await maker->SpawnSavedElement(record, false);
  auto* element = made ? made->Get<RuntimeMadeObject>() : nullptr;
  if (!element) co_return "Could not be placed here (its prefab or file is missing).";
  // Its record comes back from the room. The next changes find it before that.
  element->objectApiID = id;
  // The element gets a copy of its own, so later edits of it don't reach the record that was read
  // here.
  if (!element->objectData) element->objectData = record->Copy();
  const JoinedRoom* room = Multiplayer::Client().room();
  const auto people = static_cast<float>(room ? std::max<size_t>(room->players.size(), 1) : 1);
  // Gives the messages of this spawn time to go out before the batch places the next one. The wait
  // grows with the number of people.
  co_await RealSeconds(people * MessagesPerSpawn / MessagesPerSecond);
  if (const std::string parent = TextOf(PartOf(change, "data"), "parent"); !parent.empty() && parent != id)
    co_await HangUp(Ref<RuntimeMadeObject>(made ? made->Get<RuntimeMadeObject>() : nullptr), parent);
  co_return "";
}

Task<> AgentObjects::HangUp(Ref<RuntimeMadeObject> element, std::string under) {
  // The search may wait, so it has to come before AsSaved. An empty id, or a parent that doesn't
  // turn up in time, leads to a null parent, which puts the element at the top.
  const Ref<RuntimeMadeObject> parent = co_await Find(std::move(under));
  const AsSaved saved;
  if (element) element->SetMyParent(parent ? &parent->node() : nullptr);
}

void AgentObjects::Remove(const std::string& id) {
  const AsSaved saved;
  // An element that isn't here needs no removing, so nothing is reported.
  if (RuntimeMadeObject* element = QueltKeptObject::Find(id)) QueltKeptObject::Remove(*element);
}

// ---- changing

Vector3 AgentObjects::Vec(const Json& value, Vector3 otherwise) {
  // It is all or nothing: [1, 2] or [1, "2", 3] gives the whole fallback, never a mix of both.
  const bool good = value.is_array() && value.size() == 3 &&
                    std::ranges::all_of(value, [](const Json& part) { return part.is_number(); });
  return good ? Vector3{value[0].get<float>(), value[1].get<float>(), value[2].get<float>()} : otherwise;
}

// A lamp is saved by the place of its foot, and each type of lamp shines from another point above it.
bool AgentObjects::Moves(const Json& change) {
  // Having the key is enough here, whatever its value.
  return change.contains("pos") || change.contains("rot") || change.contains("scale") ||
         !PartOf(PartOf(change, "light"), "type").is_null();
}

Task<Ref<RuntimeMadeObject>> AgentObjects::Find(std::string id) {
  // Elements spawned a moment ago may not be here yet, hence the wait. An empty id returns at once
  // and costs no patience.
  double since = Clock::RealTime();
  RuntimeMadeObject* found = nullptr;
  while (!(found = QueltKeptObject::Find(id)) && !id.empty() && Spend(missing_, since)) co_await NextFrame();
  co_return found;
}

Task<bool> AgentObjects::TakeOwnership(Ref<RuntimeMadeObject> element) {
  const Ref<QueltEditTarget> target = element->node().Get<QueltEditTarget>();
  // Claiming only asks for it: the right to write arrives some frames later, or not at all within
  // the budget. An element without an edit target also ends in false.
  if (target && !target->CanWrite()) target->Claim();
  double since = Clock::RealTime();
  while (target && !target->CanWrite() && Spend(held_, since)) co_await NextFrame();
  co_return target && target->CanWrite();
}

Task<std::string> AgentObjects::Update(Json change) {
  const Ref<RuntimeMadeObject> element = co_await Find(TextOf(change, "id"));
  if (!element) co_return "Not in this room.";
  if (Moves(change) && !co_await TakeOwnership(element))
    co_return "Someone else is holding it; it moves when the room next opens.";
  // The element may have been deleted while ownership was awaited, so it is checked a second time.
  const std::shared_ptr<IQueltRecord> now = element ? QueltObjectRecord::Capture(*element) : nullptr;
  if (!now) co_return "Not in this room.";
  // Change overwrites the settings in the record, so the live ones have to be kept first for the
  // merge.
  const std::string props = now->RecordProps();
  Change(*now, change);
  if (change.contains("props")) now->SetRecordProps(MergedProps(element->objectApiID, props, now->RecordProps()));
  // If settings are sent as well, they say where its parts belong.
  auto* part = Moves(change) && !change.contains("props") ? element->node().Get<MovedByHand>() : nullptr;
  if (part) part->BeforeMove();
  {
    // This block ends before HangUp, which may wait and makes an AsSaved of its own.
    const AsSaved saved;
    QueltObjectRecord::Apply(*element, *now, Moves(change));
  }
  // That lasts as long as the room: when the scene opens again, all of it is there.
  if (const auto active = AsFlag(PartOf(change, "active"))) element->Play("RPC_SetActive", *active);
  if (change.contains("parent")) co_await HangUp(element, TextOf(change, "parent"));
  co_return "";
}

// People may have changed other settings of it, which aren't saved yet: those stay.
std::string AgentObjects::MergedProps(const std::string& id, const std::string& live, const std::string& wanted) const {
  // A three-way merge of the settings before the batch, those in the room and those wanted.
  // Without known earlier settings there is nothing to compare, and the wanted ones win whole.
  const auto known = propsBefore_.find(id);
  if (known == propsBefore_.end()) return wanted;
  const Json before = QueltBlob::Parse(known->second), now = QueltBlob::Parse(wanted);
  Json all = QueltBlob::Parse(live);
  // With {a:1, b:2} before, {a:5} wanted and {a:1, b:7, c:3} live, a becomes 5, b goes and c
  // stays. A setting that the agent left as it was keeps its live value, even if that differs.
  for (const auto& [key, value] : now.items()) {
    if (PartOf(before, key) != value) all[key] = value;
  }
  for (const auto& [key, value] : before.items()) {
    if (!now.contains(key)) all.erase(key);
  }
  return all.empty() ? "" : QueltBlob::Write(all);
}

// The same is done to what is saved and to what stands here.
void AgentObjects::Change(IQueltRecord& record, const Json& change) {
  using Quelt::Editing::EditTransformBounds::ClampPosition, Quelt::Editing::EditTransformBounds::ClampScale;
  // Clamps a triple and writes it into three text fields of the record, in the order in which they
  // are passed.
  auto figures = [&](const char* key, auto clamp, auto&... texts) {
    const Json& value = PartOf(change, key);
    // NaN marks a value that is missing or malformed. Vec returns either all three numbers or the
    // fallback, so looking at x is enough, and the fields then keep what they had.
    const Vector3 none{NAN, NAN, NAN}, read = Vec(value, none);
    if (std::isnan(read.x)) return;
    const Vector3 good = clamp(read);
    const float parts[] = {good.x, good.y, good.z};
    size_t next = 0;
    ((texts = Numbers::Format(parts[next++])), ...);
  };
  figures("pos", [](Vector3 at) { return ClampPosition(at); }, record.PositionX, record.PositionY, record.PositionZ);
  figures("rot", [](Vector3 at) { return ClampPosition(at); }, record.RotationX, record.RotationY, record.RotationZ);
  figures("scale", [](Vector3 size) { return ClampScale(size); }, record.ScaleX, record.ScaleY, record.ScaleZ);

  auto text = [](const Json& from, const char* key, std::optional<std::string>& to) {
    if (const auto value = AsText(PartOf(from, key))) to = *value;
  };
  if (auto* words = dynamic_cast<TPTexte*>(&record)) {
    text(change, "text", words->Text);
    text(change, "color", words->Couleur);
    text(change, "size", words->Taille);
  }
  if (const auto name = AsText(PartOf(change, "name"))) record.SetRecordName(*name);
  if (const auto props = AsText(PartOf(change, "props"))) record.SetRecordProps(*props);

  // The current value is the default, so a flag that isn't sent stays as it is.
  auto flag = [](const Json& from, const char* key, bool& to) { to = FlagOf(from, key, to); };
  const Json& physics = PartOf(change, "physics");
  flag(physics, "gravity", record.gravity);
  flag(physics, "kinematic", record.kinematic);
  flag(physics, "grabbable", record.grabbable);
  // Grabbing from a distance follows grabbing, but only if that was sent. Otherwise a record in
  // which the two differ would be changed by any other physics setting.
  if (physics.is_object() && physics.contains("grabbable")) record.distanceGrabbable = record.grabbable;
  flag(physics, "trigger", record.isTrigger);
  flag(physics, "meshCollider", record.isMeshCollider);
  flag(physics, "visible", record.isMeshVisible);
  flag(physics, "frozenPosition", record.frozenPosition);
  flag(physics, "frozenRotation", record.frozenRotation);

  const Json& light = PartOf(change, "light");
  if (auto* lamp = dynamic_cast<Lumiere*>(&record); lamp && light.is_object()) {
    if (const auto type = AsText(PartOf(light, "type"))) lamp->Type = LampType(*type);
    text(light, "color", lamp->Color);
    text(light, "intensity", lamp->Intensity);
    text(light, "range", lamp->Distance);
    // Degrees are sent, but the record holds them multiplied by AngleShare.
    if (const auto degrees = AsNumber(PartOf(light, "angle")))
      lamp->Angle = Numbers::Format(static_cast<float>(*degrees) * LightSystem::AngleShare);
  }
}

}  // namespace Quelt::Mcp
