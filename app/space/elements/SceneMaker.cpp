#include "app/space/elements/SceneMaker.h"

#include <algorithm>
#include <set>

#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/SavedElements.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

// In the order in which they are placed.
std::vector<const IQueltRecord*> Rows(const TP& level) {
  std::vector<const IQueltRecord*> rows;
  auto add = [&rows](const auto& list) {
    for (const auto& row : list) rows.push_back(&row);
  };
  add(level.Cameras), add(level.Textes), add(level.Lumieres);
  for (const TPDocument& document : level.Documents) {
    if (document.Added == "1") rows.push_back(&document);
  }
  add(level.Characters), add(level.ElementsEnvironnement);
  return rows;
}

// An element that was saved again may stand in the list several times: its newest row counts, in the place of the first.
template <class T>
void KeepNewest(std::vector<T>& rows, const char* sort) {
  auto number = [](const T& row) { return Numbers::ParseLong(row.Id.value_or("")).value_or(0); };
  std::vector<T> kept, nameless;
  std::map<std::string, size_t> places;
  for (T& row : rows) {
    std::string who = row.randomNumber.value_or("");
    if (who.empty()) {
      nameless.push_back(std::move(row));
      continue;
    }
    auto [place, fresh] = places.try_emplace(who, kept.size());
    if (fresh) kept.push_back(std::move(row));
    else if (number(row) > number(kept[place->second])) kept[place->second] = std::move(row);
  }
  size_t older = rows.size() - kept.size() - nameless.size();
  if (older) Log::Info("[SceneLoad] " + std::to_string(older) + " older copies of " + sort + " rows left out (newest kept)");
  std::ranges::move(nameless, std::back_inserter(kept));
  rows = std::move(kept);
}

bool RoomHasHistory() {
  JoinedRoom* room = Multiplayer::Client().room();
  return room && (room->players.size() > 1 || SceneMaker::PlacedCount());
}

}  // namespace

void SceneMaker::OnCreate() {
  if (!Instance.Get()) Instance = Ref<SceneMaker>(this);
  QueltRemovedObjects::NextVisit();
  isMasterAtStart = Multiplayer::Client().IsMaster() && !RoomHasHistory();
  Multiplayer::Client().MasterChanged.Listen(this, &SceneMaker::OnMasterChanged);
}

void SceneMaker::OnDestroy() { QueltRemovedObjects::NextVisit(); }

void SceneMaker::OnStart() {
  if (!isMasterAtStart) OnMasterChanged(nullptr);
}

void SceneMaker::OnFrame() { PublishPlacedCount(); }

void SceneMaker::BuildParents() {
  for (auto [parent, name] : {std::pair(&contentParent, "Content"), {&lightParent, "Lights"}, {&cameraParent, "Cameras"},
                              {&documentParent, "Documents"}, {&textParent, "Texts"}, {&charachterParent, "Characters"},
                              {&environementParent, "Environment"}, {&InvisibleParent, "Hidden"}}) {
    *parent = AllObjectsParent->AddChild(name);
  }
}

Node* SceneMaker::ParentFor(std::string_view kind) const {
  if (kind == "mycamera") return cameraParent.Get();
  if (kind == "mytext") return textParent.Get();
  if (kind == "mylight") return lightParent.Get();
  if (kind == "mychar") return charachterParent.Get();
  if (kind == "myenv") return environementParent.Get();
  if (kind == "default") return nullptr;
  bool document = kind == "myobject" || kind == "UnityObject" || kind == "myimage" || kind == "myaudio" || kind == "myvideo" || kind == "PDF";
  return (document ? documentParent : contentParent).Get();
}

// ---- the level

void SceneMaker::KeepNewestCopies(TP& level) {
  KeepNewest(level.Textes, "TPTexte");
  KeepNewest(level.Lumieres, "Lumiere");
  KeepNewest(level.Cameras, "TPCamera");
  KeepNewest(level.Characters, "TPCharacter");
}

void SceneMaker::UseDetails(TP details) {
  KeepNewestCopies(details);
  myTP = std::make_shared<const TP>(std::move(details));
  IsAPIDataReady = true;
  if (isMasterAtStart) {
    totalObjectsToLoad = static_cast<int>(myTP->Characters.size() + myTP->ElementsEnvironnement.size());
    for (const TPDocument& document : myTP->Documents) {
      if (document.Added == "1" && document.Type != "VID" && document.Type != "UnityObject") ++totalObjectsToLoad;
    }
  }
  OnAPIDataReady();
  if (isMasterAtStart) spawnTPModels(false).Forget();
  Run(WaitUntilLoaded());
}

const IQueltRecord* SceneMaker::FindObjectDataByApiID(const std::string& id) const {
  const IQueltRecord* found = nullptr;
  auto look = [&](const auto& list) {
    for (const auto& row : list) {
      if (!found && row.randomNumber == id) found = &row;
    }
  };
  if (myTP) {
    look(myTP->Documents), look(myTP->Cameras), look(myTP->Textes), look(myTP->Lumieres);
    look(myTP->Characters), look(myTP->ElementsEnvironnement);
  }
  return found;
}

// ---- placing

Task<> SceneMaker::spawnTPModels(bool missingOnly) {
  constexpr int PerFrame = 12;
  std::shared_ptr<const TP> level = myTP;
  if (!level) co_return;
  Ref<JoinedRoom> room(Multiplayer::Client().room());
  std::set<std::string> placed;
  if (missingOnly) {
    for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) placed.insert(element->objectApiID);
  }
  placing_ = true;
  int sofar = 0;
  for (const IQueltRecord* row : Rows(*level)) {
    if (Ended() || room != Multiplayer::Client().room()) break;
    if (std::ranges::find(ApiLoadedObjects, row->randomNumber.value_or(""), &Apiobject::ApiId) != ApiLoadedObjects.end()) continue;
    std::string id = row->randomNumber.value_or("");
    if (placed.contains(id) || (missingOnly && QueltRemovedObjects::WasRemoved(id))) continue;
    // The row lives in the level, which stays as long as anybody uses it.
    co_await SpawnSavedElement(std::shared_ptr<const IQueltRecord>(level, row), true);
    if (++sofar % PerFrame == 0) co_await NextFrame();
  }
  placing_ = false;
}

Task<Ref<Node>> SceneMaker::SpawnSavedElement(std::shared_ptr<const IQueltRecord> record, bool isLoadedFromApi) {
  SavedElement saved = SavedElement::Of(*record);
  BundleSpawner* spawner = BundleSpawner::Instance.Get().Get();
  if (saved.prefab.empty() || !spawner) co_return nullptr;
  RoomList data{record->gravity, false, !record->isMeshCollider, record->isTrigger, false, true,
                isLoadedFromApi ? record->randomNumber.value_or("") : std::string()};
  Ref<Node> made = co_await spawner->SpawnObject(saved.prefab, SavedElement::Position(*record), SavedElement::Rotation(*record),
                                                 std::move(data), saved.extension);
  if (!made) {
    Log::Warning("[SceneMaker] Skipping a saved object whose prefab no longer exists: '" + saved.prefab + "'.");
    co_return nullptr;
  }
  made->SetLocalScale(SavedElement::Scale(*record));
  NetView* view = made->Get<NetView>();
  if (isLoadedFromApi || !view) co_return made;
  view->view().Call(CallTo::EveryoneInOrderKept, "RPC_Photon_Props_and_spawn", saved.name.empty() ? node().name : saved.name, saved.link,
                    saved.kind, SavedElement::Write(*record));
  view->view().Call(CallTo::EveryoneInOrderKept, "SetSpawnedFromApi", true);
  co_return made;
}

// ---- what the room knows of it

std::optional<int> SceneMaker::PlacedCount() {
  JoinedRoom* room = Multiplayer::Client().room();
  const int32_t* count = room ? room->properties.Get<int32_t>(PlacedCountKey) : nullptr;
  return count ? std::optional(*count) : std::nullopt;
}

void SceneMaker::PublishPlacedCount() {
  if (!IsSceneFullyLoaded || placing_ || Clock::RealTime() < nextPlacedCheck || !Multiplayer::Client().IsMaster()) return;
  nextPlacedCheck = Clock::RealTime() + 1;
  auto count = static_cast<int32_t>(RuntimeMadeObject::All->size());
  if (PlacedCount() != count) Multiplayer::Client().SetRoomProperties({{PlacedCountKey, count}});
}

void SceneMaker::OnMasterChanged(RoomPlayer*) {
  if (Multiplayer::Client().IsMaster() && !PlacedCount()) Run(PlaceWhatTheHostLeft());
}

Routine SceneMaker::PlaceWhatTheHostLeft() {
  placing_ = true;  // the count says that all is placed: not before it is
  co_await RealSeconds(2);
  for (double until = Clock::RealTime() + 30; !myTP && Multiplayer::InRoom() && Clock::RealTime() < until;) co_await NextFrame();
  placing_ = false;
  if (!Multiplayer::Client().IsMaster() || !myTP) co_return;
  Log::Info("[SceneMaker] The host left before placing the whole scene; placing what is missing.");
  spawnTPModels(true).Forget();
}

// ---- loaded models

void SceneMaker::AddSpawnedObject(const Own<SpawnedObject>& model) {
  if (!model) return;
  my3DModels.push_back(model);
  if (!model->link.empty()) modelsByLink_[model->link].push_back(model);
}

SpawnedObject* SceneMaker::findObjectByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  return found == modelsByLink_.end() ? nullptr : found->second.front().Get();
}

std::vector<Own<SpawnedObject>> SceneMaker::findObjectsByLink(std::string_view link) const {
  auto found = modelsByLink_.find(link);
  return found == modelsByLink_.end() ? std::vector<Own<SpawnedObject>>() : found->second;
}

bool SceneMaker::DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element) {
  auto found = modelsByLink_.find(link);
  if (found == modelsByLink_.end()) return false;
  auto& models = found->second;
  auto model = std::find_if(models.begin(), models.end(), [&](const auto& one) { return one->runtimemade == &element; });
  if (model == models.end()) return false;
  my3DModels.erase(std::find(my3DModels.begin(), my3DModels.end(), *model));
  models.erase(model);
  if (models.empty()) modelsByLink_.erase(found);
  return true;
}

std::string SceneMaker::getFileFormat(std::string_view link) { return std::string(link.substr(link.rfind('.') + 1)); }

// ---- elements

RuntimeMadeObject* SceneMaker::FindObjectByApiId(std::string_view id) const {
  if (!AllObjectsParent) return nullptr;
  for (RuntimeMadeObject* element : AllObjectsParent->AllBelow<RuntimeMadeObject>()) {
    if (element->objectApiID == id) return element;
  }
  return nullptr;
}
