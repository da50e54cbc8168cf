/*
 * Makes, records and clears away the things that scripts copy or place. A block reserves a place
 * in its page's count, makes the copy over several frames, writes a record into the room's
 * properties and hands the copy to the page. The records, not this device's memory, are what later
 * decides: they are read again when somebody leaves, a page stops or the room comes back, to adopt
 * copies or remove them. New things go the same way under the name Placed, with a limit of their
 * own.
 */
#include "app/blocks/world/ScriptCopies.h"

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/world/TransformMotion.h"
#include "app/blocks/world/World.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

struct CopyRecord {
  std::string page;
  int32_t copy, source;  // the latter 0 where it has no number
};

// "cn_copy_PAGE_12": the page's own name may have a line in it.
std::optional<CopyRecord> Read(const RoomKey& key, const RoomValue& value) {
  // None for foreign keys, removed records and a plain false. The last underscore parts page and
  // number: "cn_copy_my_page_12" is page "my_page" and copy 12. In "cn_copy_12" the last
  // underscore belongs to the prefix, so there is no page and no record.
  const std::string* text = key.text();
  const bool* flag = value.As<bool>();
  if (!text || !text->starts_with(ScriptCopies::Prefix) || value.IsNull() || (flag && !*flag)) return std::nullopt;
  const size_t line = text->rfind('_'), begin = ScriptCopies::Prefix.size();
  auto copy = line > begin ? Numbers::ParseInt(text->substr(line + 1)) : std::nullopt;
  if (!copy) return std::nullopt;
  // A record without a numbered source holds true instead of a number, which is read as 0 here.
  return CopyRecord{text->substr(begin, line - begin), *copy, value.Or<int32_t>(0)};
}

// A list of its own, so callers may change the room's properties while they go through it. Empty
// outside a room.
std::vector<CopyRecord> All() {
  std::vector<CopyRecord> all;
  const JoinedRoom* room = Multiplayer::Client().room();
  if (!room) return all;
  for (const auto& [key, value] : room->properties) {
    if (auto record = Read(key, value)) all.push_back(std::move(*record));
  }
  return all;
}

std::string KeyOf(const std::string& page, int32_t copy) {
  return std::string(ScriptCopies::Prefix) + page + "_" + std::to_string(copy);
}

// The records that were written here, and which elements they are of.
PerRun<std::vector<std::pair<std::string, std::string>>> written;

void HearLeft(int32_t) {
  if (ScriptAuthority::RunsRoomScripts()) ScriptCopies::AdoptOrphans();
}
void HearStopped(const std::string& pageId) {
  if (ScriptAuthority::RunsRoomScripts()) ScriptCopies::RemoveAll(pageId);
}
void HearRevived() {
  // A page with several copies comes up several times; RemoveAll takes all that it finds at the
  // first.
  for (const CopyRecord& record : All()) {
    if (!PageExecutionRegistry::IsRunning(record.page)) ScriptCopies::RemoveAll(record.page);
  }
}

// A page may stop just before the room hears of its newest copy.
void HearRecords(const RoomTable& changes) {
  const PhotonCobblenewSync* room = PhotonCobblenewSync::Instance.Get();
  // Before the room is in step, what it says about running pages isn't used to delete anything.
  if (!room || !room->IsInStep() || !ScriptAuthority::RunsRoomScripts()) return;
  for (const auto& [key, value] : changes) {
    // RemoveAll's own changes arrive here too, but a null value is no record, so they end here.
    const std::optional<CopyRecord> record = Read(key, value);
    if (record && record->page != ScriptCopies::Placed && !room->IsPageRunning(record->page))
      ScriptCopies::RemoveAll(record->page);
  }
}

}  // namespace

void ScriptCopies::Begin() {
  Multiplayer::Client().RoomPropertiesChanged.Listen(Action<const RoomTable&>(&HearRecords));
  RoomPlayerEvents::Left->Listen(Action<int32_t>(&HearLeft));
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>(&HearStopped));
  PhotonCobblenewSync::Revived->Listen(Action<>(&HearRevived));
  PhotonCobblenewSync::Resumed->Listen(Action<>(&ScriptCopies::AdoptOrphans));
}

// Needs a copy with a network number and a page name, else nothing is written. The source may be
// null or without a number.
void ScriptCopies::Remember(const std::string& pageId, const Node& copy, const Node* source) {
  const NetView *view = SceneTargets::Networked(&copy), *from = source ? source->Get<NetView>() : nullptr;
  if (!view || view->id() == 0 || pageId.empty()) return;
  RoomValue value = from && from->id() != 0 ? RoomValue(from->id()) : RoomValue(true);
  const std::string key = KeyOf(pageId, view->id());
  const auto* element = copy.Get<RuntimeMadeObject>();
  RoomTable changes;
  // Scripts may make and delete copies for hours.
  std::erase_if(*written, [&](const auto& one) {
    const bool gone = QueltRemovedObjects::IsGone(one.second);
    if (gone) changes[one.first] = nullptr;
    return gone;
  });
  // After the sweep, so that an old record under the same key can't turn the new one into a
  // removal.
  changes[key] = value;
  written->emplace_back(key, element ? element->objectApiID : "");
  Multiplayer::Client().SetRoomProperties(changes);
}

bool ScriptCopies::IsCopy(int32_t view) {
  return view != 0 && std::ranges::any_of(All(), [&](const CopyRecord& record) { return record.copy == view; });
}

void ScriptCopies::AdoptOrphans() {
  for (const CopyRecord& record : All()) {
    const NetView* copy = NetView::Find(record.copy);
    // Only copies whose maker was a person and is no longer in the room are orphans. The room
    // needs no check: All() gives no records without one.
    if (!copy || copy->view().creator() < 1 || Multiplayer::Client().room()->Find(copy->view().creator())) continue;
    ExecutableContext* page = PageExecutionRegistry::GetContext(record.page);
    const NetView* source = record.source ? NetView::Find(record.source) : nullptr;
    // A page that has no context here can't take a copy over, so that copy is passed over. A
    // source that is gone is given as null.
    if (page) page->AdoptCopy(copy->node(), source ? &source->node() : nullptr);
  }
}

void ScriptCopies::RemoveAll(const std::string& pageId) {
  RoomTable gone;
  std::vector<int32_t> copies;
  for (const CopyRecord& record : All()) {
    if (record.page != pageId) continue;
    gone[KeyOf(pageId, record.copy)] = nullptr;
    copies.push_back(record.copy);
  }
  if (copies.empty()) return;
  // All records go in one change, before the first deletion starts. The numbers were gathered
  // beforehand, as the deletions need them after the records are gone.
  Multiplayer::Client().SetRoomProperties(gone);
  for (int32_t copy : copies) {
    if (const NetView* view = NetView::Find(copy)) SceneTargets::DeleteAsync(view->node(), {}).Forget();
  }
}

// ---- the blocks

namespace {

// With the place that it takes among the page's copies.
Task<> MakeCopy(Ref<Node> source, Vector3 place, Own<ExecutableContext> context, Cancel run) {
  Ref<Node> copy;
  Ref<RuntimeMadeObject> element(source->Get<RuntimeMadeObject>());
  // Read before the waits: the copy looks as the source did when the block ran, even if that moves
  // on or goes meanwhile.
  const Quaternion rotation = source->rotation();
  const Vector3 scale = source->localScale();
  if (element) {
    // A copy is told what it is a moment after its scripts begin.
    constexpr double Patience = 5;  // seconds
    // Ends when the data is there, the element is gone, the run is cancelled or five seconds of
    // real time are over. In the last case copying is still tried.
    for (const double until = Clock::RealTime() + Patience;
         element && !element->objectData && !run.Requested() && Clock::RealTime() < until;)
      co_await NextFrame();
    if (!element) co_return context->ReleaseClone();
    copy = co_await element->CloneObjectAt(place, true);
    if (copy) copy->SetRotation(rotation);
    if (copy) copy->SetLocalScale(scale);
  } else {
    copy = source->Copy(source->parent());
    copy->SetPosition(place);
  }
  // Before the checks below, so that a failed copy and a stopped page both leave the place free.
  context->ReleaseClone();
  if (!copy) {
    Log::Warning("[CreateCloneCommand] '" + (source ? source->name : std::string("A thing")) + "' can't be copied.");
    co_return;
  }
  ExecutableContext& page = context->Page();
  // The page may have stopped while the copy was being made. Nobody would adopt it then, so it
  // goes again before it is recorded.
  if (run.Requested() || !page.Running()) co_return co_await SceneTargets::DeleteAsync(copy, {});
  // If a script names the original, a copy of it means itself, and so does the copy of a copy.
  const bool ofItself = context->IsClone && context->SceneObject == source && context->CloneSource;
  // If B is a copy of A and copies itself, the new C is recorded as a copy of A, not of B.
  Node* original = ofItself ? context->CloneSource.Get() : source.Get();
  ScriptCopies::Remember(page.pageId, *copy, original);
  page.AdoptCopy(*copy, original);
}

void CreateClone(ScriptRun run, Choice target, std::optional<Choice> mode, float x, float y, float z) {
  if (!run.Context) return;
  // From here on a place is reserved: MakeCopy gives it back, or the line that finds no source.
  if (!run.Context->TryIncrementCloneCount()) {
    Log::Warning("[Cobble] Create a copy skipped: this page already has " +
                 std::to_string(ExecutableContext::MaxClones) + " copies.");
    return;
  }
  // Without a target only a copy has something to copy, namely itself.
  Node* source = !target.empty()        ? run.Target(target, "Create a copy")
                 : run.Context->IsClone ? run.Context->SceneObject.Get()
                                        : nullptr;
  if (!source) return run.Context->ReleaseClone();
  const Vector3 given{x, y, z};
  // Coordinates that aren't real numbers, and an unknown or absent mode, fall back to the source's
  // place. With a source at (1, 0, 2), an offset of (0, 1, 0) gives (1, 1, 2).
  const Vector3 place = !TransformMotion::IsReal(given)     ? source->position()
                        : mode == Choice("Global position") ? given
                        : mode == Choice("Relative offset") ? source->position() + given
                                                            : source->position();
  MakeCopy(source, place, Own<ExecutableContext>(run.Context.Get()), run.Token).Forget();
}

// Without a target, a copy deletes itself: its scripts end with it.
Task<> Delete(ScriptRun run, Choice target) {
  const bool itself = target.empty() && run.Context && run.Context->IsClone;
  return SceneTargets::DeleteAsync(itself ? run.Context->SceneObject : Ref<Node>(run.Target(target, "Delete")),
                                   run.Token);
}

// ---- new things

constexpr size_t MaxSpawns = 50;
PerRun<std::vector<Ref<Node>>> spawned;  // by scripts of this device
// Things still being made. Without this count, many blocks at once would all pass the limit before
// the first thing is listed.
PerRun<size_t> onTheirWay{0};

std::optional<ToolBoxBTN::mytype> KindOf(const std::string& id) {
  using Kind = ToolBoxBTN;
  static const std::map<std::string_view, Kind::mytype> Kinds{
      {"object", Kind::myobject}, {"gameobject", Kind::myobject}, {"myobject", Kind::myobject},
      {"3d", Kind::myobject},     {"cube", Kind::myobject},       {"image", Kind::myimage},
      {"img", Kind::myimage},     {"myimage", Kind::myimage},     {"video", Kind::myvideo},
      {"vid", Kind::myvideo},     {"myvideo", Kind::myvideo},     {"audio", Kind::myaudio},
      {"sound", Kind::myaudio},   {"myaudio", Kind::myaudio},     {"light", Kind::mylight},
      {"mylight", Kind::mylight}, {"text", Kind::mytext},         {"mytext", Kind::mytext},
      {"pdf", Kind::PDF}};
  std::string name;
  // Only letters and digits count, so "Game Object" and "game_object" both become "gameobject".
  for (char letter : Text::Lower(id)) {
    if (std::isalnum(static_cast<unsigned char>(letter))) name += letter;
  }
  auto found = Kinds.find(name);
  return found == Kinds.end() ? std::nullopt : std::optional(found->second);
}

Task<> SpawnObject(ScriptRun, std::string id) {
  auto kind = KindOf(id);
  SceneMaker* maker = SceneMaker::Instance.Get();
  // An id that is no known kind but has a slash is taken as the path of a bundle.
  const bool path = !kind && id.find('/') != std::string::npos;
  if (!kind && !path) {
    Log::Warning("[Action] SpawnObject — unknown id '" + id +
                 "'. Known: object, image, video, audio, light, text, pdf.");
    co_return;
  }
  if (!maker || !BundleSpawner::Instance) co_return;
  // Things deleted since then free their places. With 48 left and 2 on their way, the next one is
  // refused.
  std::erase_if(*spawned, [](const Ref<Node>& each) { return !each; });
  if (spawned->size() + onTheirWay.Get() >= MaxSpawns) {
    Log::Warning("[Cobble] Place a new object skipped: scripts already placed " + std::to_string(MaxSpawns) +
                 " objects.");
    co_return;
  }
  const Node* eye = QueltViewer::Eye();
  // Three units ahead of the eye and one up, as the head is tilted; the origin if there is no eye.
  const Vector3 place = eye ? eye->position() + eye->forward() * 3 + eye->rotation() * Up : Vector3{};
  ++onTheirWay.Get();
  Ref<Node> made;
  if (path) {
    made =
        co_await BundleSpawner::Instance->SpawnObject(id, place, {}, RoomList{false, false, true, false, true}, true);
  } else {
    const auto record = TileSpawner::NewRecord({.objtype = *kind, .name = id}, {place, Quaternion(), One});
    record->isTrigger = false;  // nobody is there who could make it solid
    made = co_await maker->SpawnSavedElement(record, false, true);
  }
  // Before the test for failure, or each failed attempt would use up a place for good.
  --onTheirWay.Get();
  if (!made) co_return;
  spawned->push_back(made);
  ScriptCopies::Remember(ScriptCopies::Placed, *made, nullptr);
}

}  // namespace

// The names stand in the order of each function's parameters after the run.
void RegisterScriptCopies() {
  BlockCommandRegistry::Register("control_create_clone", {"target", "mode", "x", "y", "z"}, &CreateClone);
  BlockCommandRegistry::Register("control_delete_clone", {"target"}, &Delete);
  BlockCommandRegistry::Register("action_spawn_object", {"id"}, &SpawnObject);
}
