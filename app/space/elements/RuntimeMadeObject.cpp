#include "app/space/elements/RuntimeMadeObject.h"

#include "app/files/pictures/QueltVideoPlayers.h"
#include "app/interface/notices/QueltFetchNotice.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/ApiObjectGrabbable.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/SavedElements.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/film/FilmPlayer.h"
#include "engine/physics/Body.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {
SceneMaker* Maker() { return SceneMaker::Instance.Get(); }
}  // namespace

RuntimeMadeObject* RuntimeMadeObject::WithId(std::string_view id) {
  auto found = std::ranges::find(All.Get(), id, &RuntimeMadeObject::objectApiID);
  return id.empty() || found == All->end() ? nullptr : *found;
}

std::vector<RuntimeMadeObject*>& RuntimeMadeObject::CopyAll(std::vector<RuntimeMadeObject*>& list, bool shownOnly) {
  list.clear();
  std::ranges::copy_if(All.Get(), std::back_inserter(list),
                       [&](auto* element) { return !shownOnly || element->node().shown(); });
  return list;
}

// ---- coming and going

void RuntimeMadeObject::OnCreate() {
  All->push_back(this);
  ContentChanged();
  bornInVisit = QueltRemovedObjects::Visit();
  if (auto* body = node().Get<Body>()) body->SetKinematic(true);
  pv = node().Get<NetView>();
  if (!pv) return;
  Calls& calls = pv->view().calls;
  calls.Add("RPC_Photon_Props_and_spawn", this, &RuntimeMadeObject::RPC_Photon_Props_and_spawn);
  calls.Add("SetSpawnedFromApi", this, &RuntimeMadeObject::SetSpawnedFromApi);
  calls.Add("RPC_Photon_Props", this, &RuntimeMadeObject::RPC_Photon_Props);
  calls.Add("RPC_Set_Element_Props", this, &RuntimeMadeObject::RPC_Set_Element_Props);
  calls.Add("SetTypeManualy", this, &RuntimeMadeObject::SetTypeManualy);
  calls.Add("RPC_Set_Media_Playing", this, &RuntimeMadeObject::RPC_Set_Media_Playing);
  calls.Add("RPC_Set_Media_Time", this, &RuntimeMadeObject::RPC_Set_Media_Time);
}

void RuntimeMadeObject::OnSpawned(NetView& net) {
  SceneMaker* maker = Maker();
  if (maker && maker->contentParent) node().SetParent(maker->contentParent.Get());

  const RoomList& data = net.view().createdWith;
  auto flag = [&](size_t at, bool otherwise) { return at < data.size() ? data[at].Or<bool>(otherwise) : otherwise; };
  if (data.empty()) return;
  env = flag(1, false);
  isBoxCollider = flag(2, true);
  isTrigger = !env && flag(3, false);
  if (auto* hands = node().Get<NetworkGrabbing>()) hands->gravityStatus = !env && flag(0, false);
  if (!flag(5, true)) node().SetActive(false);
  if (data.size() < 7 || data[6].Or<std::string>("").empty()) return;
  objectApiID = data[6].Or<std::string>("");
  awaitingRecord = true;
  AwaitWorld().Forget();
}

// What belongs to the level comes again from whoever decides now, and nobody needs the same surroundings twice.
bool RuntimeMadeObject::OnUnheard() {
  const RoomList& data = pv->view().createdWith;
  if (env)
    return std::ranges::count(BundleObjectTag::All(), node().Get<BundleObjectTag>()->key, &BundleObjectTag::key) == 1;
  if (data.size() < 7 || data[6].Or<std::string>("").empty()) return true;
  SetSpawnedFromApi(false);
  objectApiID.clear();  // it was not removed
  return false;
}

void RuntimeMadeObject::OnDestroy() {
  std::erase(All.Get(), this);
  ContentChanged();
  Quelt::UI::QueltFetchNotice::End(node().id());
  QueltRemovedObjects::Note(objectApiID, bornInVisit);
  if (SceneMaker* maker = Maker()) {
    maker->DeleteObjectByLinkAndModel(spawnedLink, *this);
    if (isLoadedFromApi) SetSpawnedFromApi(false);
  }
}

// ---- the record

// The room may tell of things before the world stands that they belong to.
Task<> RuntimeMadeObject::AwaitWorld() {
  while (!Ended() && !Maker()) co_await RealSeconds(0.1f);
  if (Ended()) co_return;
  if (Maker()->IsAPIDataReady) co_return FindRecord();
  Maker()->OnAPIDataReady.Listen(this, &RuntimeMadeObject::FindRecord);
}

void RuntimeMadeObject::FindRecord() {
  if (!std::exchange(awaitingRecord, false)) return;
  Maker()->OnAPIDataReady.Stop(this);
  if (const IQueltRecord* record = Maker()->FindObjectDataByApiID(objectApiID)) {
    SavedElement saved = SavedElement::Of(*record);
    Arrive(saved.name, saved.link, saved.kind, std::shared_ptr<IQueltRecord>(record->Copy()));
    SetSpawnedFromApi(true);
  } else {
    Log::Error("[RuntimeMadeObject] Could not find API data for object with ID: " + objectApiID);
  }
  for (const Action<>& again : std::exchange(heardEarly, {})) again();
}

void RuntimeMadeObject::HeardEarly(Action<> again) {
  if (awaitingRecord) heardEarly.push_back(std::move(again));
}

void RuntimeMadeObject::RPC_Photon_Props_and_spawn(const std::string& name, const std::string& link,
                                                   const std::string& kind, const std::string& json) {
  Arrive(name, link, kind, SavedElement::Read(kind, json));
}

void RuntimeMadeObject::Arrive(const std::string& name, const std::string& link, const std::string& kind,
                               std::shared_ptr<IQueltRecord> record) {
  spawnedLink = link;
  mytype = kind;
  ShowName(name);
  objectData = std::move(record);
  if (objectData) TakeFromRecord();
  if (SceneMaker* maker = Maker()) {
    if (Node* parent = maker->ParentFor(kind)) node().SetParent(parent);
  }
  // Only whoever placed it has set its size.
  if (objectData) node().SetLocalScale(SavedElement::Scale(*objectData));
  if (kind == "default") PutInBuiltIn();
  Stand();
  if (kind != "mycamera") ApplyProps();
  if (!isMeshVisible) SetMeshRenderer(false);
}

void RuntimeMadeObject::TakeFromRecord() {
  IQueltRecord& record = *objectData;
  objectApiID = record.randomNumber.value_or("");
  isMeshVisible = record.isMeshVisible;
  isBoxCollider = !record.isMeshCollider;
  isTrigger = record.isTrigger;
  isRBPosFrozen = record.frozenPosition;
  isRBRotFrozen = record.frozenRotation;
  isKinematic = record.kinematic;
  if (auto* hands = node().Get<NetworkGrabbing>()) hands->kinematicStatus = isKinematic;
  if (auto* hold = node().Get<ApiObjectGrabbable>()) {
    hold->isGrabbable = record.grabbable;
    hold->isDistanceGrabbable = record.distanceGrabbable;
  }
  if (auto* body = node().Get<Body>(); body && record.mass > 0) body->SetMass(record.mass);
  record.SetRecordProps(Latest(record.RecordProps()));
}

// Its name is a place in the tool box.
void RuntimeMadeObject::PutInBuiltIn() {
  spawnedLink.clear();
  ToolsGenerator* box = ToolsGenerator::Instance.Get();
  const auto known = box ? box->defaultObjects : std::vector<ToolsGenerator::defaultObj>();
  auto place = static_cast<size_t>(Numbers::ParseLong(myName).value_or(-1));
  if (place >= known.size()) return Log::Warning("[RuntimeMadeObject] The tool box has no object '" + myName + "'.");
  ShowName(known[place].name);
  if (Node* inside = Templates::Make(known[place].prefab, &node())) inside->SetActive(true);
}

void RuntimeMadeObject::Stand() {
  auto* document = dynamic_cast<TPDocument*>(objectData.get());
  isSceneEnvironment = document && document->isUnityEnvironement;
  if (auto* camera = dynamic_cast<TPCamera*>(objectData.get())) {
    if (auto* seen = node().Below<Camera>()) SetCameraData(*seen, *camera);
  } else if (auto* text = dynamic_cast<TPTexte*>(objectData.get())) {
    if (auto* words = node().Below<ElementText>()) SetTextData(*words, *text);
  } else if (auto* lamp = dynamic_cast<Lumiere*>(objectData.get())) {
    if (auto* light = node().Below<Light>()) SetLightData(*light, *lamp);
  } else if (mytype == "myvideo") {
    if (auto* film = node().Below<FilmPlayer>()) QueltVideoPlayers::Aim(*film, FilmAddress(spawnedLink));
  } else if (mytype == "myimage" || mytype == "myaudio" || mytype == "PDF") {
    auto* board = node().Get<QueltPdfBoard>();
    if (board && document) board->Show(*document);
    AddToObjectSpawnQueue();
  } else if (auto* model = dynamic_cast<ElementsEnvironnement*>(objectData.get());
             model && !model->MTLFile.value_or("").empty()) {
    StartContent({spawnedLink, *model->MTLFile});
  } else if (SavedElement::IsModel(mytype)) {
    StartContent({spawnedLink});
  }
}

void RuntimeMadeObject::SetSpawnedFromApi(bool loaded) {
  SceneMaker* maker = Maker();
  if (!maker) return;
  auto& known = maker->ApiLoadedObjects;
  if (loaded) {
    known.push_back({Ref<RuntimeMadeObject>(this), objectApiID});
    isLoadedFromApi = true;
  } else if (auto found = std::ranges::find(known, objectApiID, &Apiobject::ApiId); found != known.end()) {
    known.erase(found);
    isLoadedFromApi = false;
  }
}

void RuntimeMadeObject::RPC_Photon_Props(const std::string& name) {
  ShowName(name);
  SceneMaker* maker = Maker();
  if (maker) node().SetParent((node().shown() ? maker->contentParent : maker->InvisibleParent).Get());
}

// ---- for the whole room, and here

void RuntimeMadeObject::SetMyParent(Node* parent) {
  NetView* view = parent ? parent->Get<NetView>() : nullptr;
  pv->Keep("RPC_SetParent", view ? view->id() : int32_t{-1});
}

void RuntimeMadeObject::ChangeMaterialsColors(const Color& color) {
  auto* traits = node().Get<QueltElementTraits>();
  QueltElementProps props = traits ? traits->Props : QueltElementProps();
  props.SetPaint(color);
  SetElementProps(props.Write());
}

void RuntimeMadeObject::ShowName(const std::string& name) { myName = node().name = name; }

// ---- its properties

std::string RuntimeMadeObject::CurrentProps() const { return Latest(objectData ? objectData->RecordProps() : ""); }

void RuntimeMadeObject::SetElementProps(const std::string& json) {
  // What the features keep in it is only known with the record.
  if (awaitingRecord) return HeardEarly({this, [this, json] { SetElementProps(json); }});
  SetElementBlob(QueltBlob::KeepExtras(CurrentProps(), json));
}

void RuntimeMadeObject::SetElementBlob(const std::string& json) {
  if (!pv) return RPC_Set_Element_Props(json);
  // It shows when the room says so, but whoever changes it next has to know.
  liveProps = json;
  hasLiveProps = true;
  pv->Keep("RPC_Set_Element_Props", json);
}

void RuntimeMadeObject::RPC_Set_Element_Props(const std::string& json) {
  liveProps = json;
  hasLiveProps = true;
  if (objectData) objectData->SetRecordProps(json);
  ApplyProps();
}

void RuntimeMadeObject::ApplyProps() { QueltElementTraits::Apply(node(), CurrentProps()); }
