/*
 * Joins an element of the room with its saved record and keeps its properties alike for everybody.
 * The record comes in one of two ways: OnSpawned reads an id that FindRecord looks up once the
 * level is here, or RPC_Photon_Props_and_spawn brings the record itself. Arrive then copies it
 * into the fields, picks a parent and has Stand pass the element to its ElementKind. Property
 * changes leave through SetElementBlob and are answered in RPC_Set_Element_Props. While
 * awaitingRecord is set, calls from the room and the actions given to WhenKnown are held back
 * until FindRecord has run.
 */
#include "app/space/elements/RuntimeMadeObject.h"

#include "app/interface/notices/QueltFetchNotice.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ShownFile.h"
#include "base/Log.h"
#include "engine/physics/Body.h"
#include "engine/scene/Waits.h"

namespace {
SceneMaker* TheMaker() { return SceneMaker::Instance.Get(); }
}  // namespace

RuntimeMadeObject* RuntimeMadeObject::WithId(std::string_view id) {
  auto found = std::ranges::find(All.Get(), id, &RuntimeMadeObject::objectApiID);
  // Elements without an id hold an empty one, so an empty search must not match the first of them.
  return id.empty() || found == All->end() ? nullptr : *found;
}

// OnCreate and OnDestroy change All, so a caller whose loop makes or removes elements needs this
// copy to walk over.
std::vector<RuntimeMadeObject*>& RuntimeMadeObject::CopyAll(std::vector<RuntimeMadeObject*>& list, bool shownOnly) {
  list.clear();
  std::ranges::copy_if(All.Get(), std::back_inserter(list),
                       [&](auto* element) { return !shownOnly || element->node().shown(); });
  return list;
}

RuntimeMadeObject::RuntimeMadeObject() = default;
RuntimeMadeObject::RuntimeMadeObject(const RuntimeMadeObject& other) = default;
RuntimeMadeObject::~RuntimeMadeObject() = default;

std::string_view RuntimeMadeObject::UseWith() const { return shownProps_->useWith; }

// ---- coming and going

void RuntimeMadeObject::OnCreate() {
  All->push_back(this);
  ContentChanged();
  // The visit may have moved on by the time of OnDestroy, which reports the removal together with
  // this number.
  bornInVisit = QueltRemovedObjects::Visit();
  // A kinematic body isn't moved by gravity or forces, so the element stays put while its content
  // is still to come.
  if (auto* body = node().Get<Body>()) body->SetKinematic(true);
  pv = node().Get<NetView>();
  if (!pv) return;
  Calls& calls = pv->view().calls;
  // Callers give these names as text, as SetElementBlob does with "RPC_Set_Element_Props", so a
  // name has to change in both places at once.
  calls.Add("RPC_Photon_Props_and_spawn", this, &RuntimeMadeObject::RPC_Photon_Props_and_spawn);
  calls.Add("RPC_Deleted", this, &RuntimeMadeObject::RPC_Deleted);
  calls.Add("SetSpawnedFromApi", this, &RuntimeMadeObject::SetSpawnedFromApi);
  calls.Add("RPC_Photon_Props", this, &RuntimeMadeObject::RPC_Photon_Props);
  calls.Add("RPC_Set_Element_Props", this, &RuntimeMadeObject::RPC_Set_Element_Props);
  calls.Add("SetTypeManualy", this, &RuntimeMadeObject::SetTypeManualy);
  calls.Add("RPC_Set_Media_Playing", this, &RuntimeMadeObject::RPC_Set_Media_Playing);
  calls.Add("RPC_Set_Media_Time", this, &RuntimeMadeObject::RPC_Set_Media_Time);
}

void RuntimeMadeObject::OnSpawned(NetView& net) {
  SceneMaker* maker = TheMaker();
  if (maker && maker->contentParent) node().SetParent(maker->contentParent.Get());

  const RoomList& data = net.view().createdWith;
  // Reads one entry of the creation data, with a fallback if the list is too short or holds
  // another type. The places used are 0 gravity, 1 env, 2 box collider, 3 trigger, 5 active and 6
  // the id.
  auto flag = [&](size_t at, bool otherwise) { return at < data.size() ? data[at].Or<bool>(otherwise) : otherwise; };
  if (data.empty()) return;
  env = flag(1, false);
  isBoxCollider = flag(2, true);
  // Surroundings are never a trigger and never get gravity, whatever the data says.
  isTrigger = !env && flag(3, false);
  if (auto* hands = node().Get<NetworkGrabbing>()) hands->gravityStatus = !env && flag(0, false);
  if (!flag(5, true)) node().SetActive(false);
  if (data.size() < 7 || data[6].Or<std::string>("").empty()) return;
  objectApiID = data[6].Or<std::string>("");
  awaitingRecord = true;
  // Calls that come before the record would meet an element without objectData; FindRecord lets
  // them go on.
  pv->view().calls.Wait();
  AwaitWorld().Forget();
}

// The deciding device sends elements of the level again, and nobody needs the same surroundings twice.
bool RuntimeMadeObject::OnUnheard() {
  const RoomList& data = pv->view().createdWith;
  if (env)
    return std::ranges::count(BundleObjectTag::All(), node().Get<BundleObjectTag>()->key, &BundleObjectTag::key) == 1;
  if (data.size() < 7 || data[6].Or<std::string>("").empty()) return true;
  // This finds its entry by objectApiID, so it has to come before the id is cleared. With the id
  // empty, OnDestroy has no id to report as removed.
  SetSpawnedFromApi(false);
  objectApiID.clear();  // it was not removed
  return false;
}

void RuntimeMadeObject::OnDestroy() {
  std::erase(All.Get(), this);
  ContentChanged();
  QueltRecords::Gone(*this);
  Quelt::UI::QueltFetchNotice::End(node().id());
  QueltRemovedObjects::Note(objectApiID, bornInVisit, goneByPlay_);
  const auto* shown = node().Get<ShownFile>();
  if (SceneMaker* maker = TheMaker()) {
    // The file that is shown may differ from spawnedLink, so ShownFile is asked first.
    maker->DeleteObjectByLinkAndModel(shown ? shown->link : spawnedLink, *this);
    if (isLoadedFromApi) SetSpawnedFromApi(false);
  }
}

// ---- the record

// The room may tell of things before the world stands that they belong to.
Task<> RuntimeMadeObject::AwaitWorld() {
  while (!Ended() && !TheMaker()) co_await RealSeconds(0.1f);
  // The element may have ended during the wait, and then nothing of it may be touched.
  if (Ended()) co_return;
  // If the level is here already, its event has been raised, so the record is looked up at once
  // and not listened for.
  if (TheMaker()->IsAPIDataReady) co_return FindRecord();
  TheMaker()->OnAPIDataReady.Listen(this, &RuntimeMadeObject::FindRecord);
}

void RuntimeMadeObject::FindRecord() {
  // The event is raised again when the level is loaded anew; clearing the flag here lets the
  // lookup run just once.
  if (!std::exchange(awaitingRecord, false)) return;
  TheMaker()->OnAPIDataReady.Stop(this);
  if (const IQueltRecord* record = TheMaker()->FindObjectDataByApiID(objectApiID)) {
    SavedElement saved = SavedElement::Of(*record);
    // The record found belongs to the maker's level, which a later load replaces. The element
    // takes a copy, which it may also change.
    Arrive(saved.name, saved.link, saved.kind, std::shared_ptr<IQueltRecord>(record->Copy()));
    SetSpawnedFromApi(true);
  } else {
    Log::Error("[RuntimeMadeObject] Could not find API data for object with ID: " + objectApiID);
  }
  // This comes after Arrive, so that the held calls meet the finished record, and it runs without
  // a record too, or they would wait forever.
  pv->view().calls.GoOn();
  // The list is emptied before the actions run, so one that calls WhenKnown again doesn't change
  // what is being walked over.
  for (const Action<>& then : std::exchange(whenKnown_, {})) then();
}

void RuntimeMadeObject::WhenKnown(Action<> then) {
  if (!awaitingRecord) return then();
  whenKnown_.push_back(std::move(then));
}

void RuntimeMadeObject::RPC_Photon_Props_and_spawn(const std::string& name, const std::string& link,
                                                   const std::string& kind, const std::string& json, const SentBy& by) {
  if (by.play && objectData && !madeByPlay_) return;  // play makes new things, but not other ones of the makers' own
  const std::string file = SavedElement::FromRoom(link);
  std::shared_ptr<IQueltRecord> record = SavedElement::Read(kind, SavedElement::FromRoom(json));
  // It stands here already, and has another file now.
  if (node().Get<ShownFile>() && record && objectData && file != spawnedLink && record->randomNumber == objectApiID) {
    // Only the file changes here: Arrive is skipped, so name, parent, size and properties stay as
    // they are.
    spawnedLink = file;
    node().Get<ShownFile>()->misses = 0;
    // Author does nothing for a call from play, so the record then keeps its former file.
    Author(by, [&](IQueltRecord& own) { QueltObjectRecord::SetFile(own, QueltObjectRecord::FileOf(*record)); });
    return Stand();
  }
  madeByPlay_ = by.play;
  Arrive(name, file, kind, std::move(record));
}

void RuntimeMadeObject::Arrive(const std::string& name, const std::string& link, const std::string& kind,
                               std::shared_ptr<IQueltRecord> record) {
  // RPC_Photon_Props_and_spawn later takes this component as the sign that the element has arrived
  // before.
  node().Need<ShownFile>();
  spawnedLink = link;
  mytype = kind;
  ShowName(name);
  objectData = std::move(record);
  // The fields have to be filled before Stand, where the element's kind takes over.
  if (objectData) TakeFromRecord();
  if (SceneMaker* maker = TheMaker()) {
    if (Node* parent = maker->ParentFor(kind)) node().SetParent(parent);
  }
  // Only whoever placed it has set its size. What the room has said meanwhile is newer.
  auto* pose = node().Get<QueltNetworkTransform>();
  if (objectData && !(pose && pose->KnowsPose())) node().SetLocalScale(SavedElement::Scale(*objectData));
  if (objectData && pose) pose->BelongsAt(QueltObjectRecord::PoseOf(*objectData));
  Stand();
  if (kind != "mycamera") ApplyProps();
  if (!isMeshVisible) SetMeshRenderer(false);
  ContentChanged();
}

// Copies in both directions: most values go from the record to the element, but properties already
// heard, gravity and the active state go from the element into the record.
void RuntimeMadeObject::TakeFromRecord() {
  IQueltRecord& record = *objectData;
  objectApiID = record.randomNumber.value_or("");
  isMeshVisible = record.isMeshVisible;
  // The record names the mesh collider and the element the box, so true there becomes false here.
  // This replaces what the creation data said.
  isBoxCollider = !record.isMeshCollider;
  isTrigger = record.isTrigger;
  isRBPosFrozen = record.frozenPosition;
  isRBRotFrozen = record.frozenRotation;
  isKinematic = record.kinematic;
  if (auto* hold = node().Get<ApiObjectGrabbable>()) {
    hold->isGrabbable = record.grabbable;
    hold->isDistanceGrabbable = record.distanceGrabbable;
  }
  // A mass of zero or less leaves the body with the mass it has.
  if (auto* body = node().Get<Body>(); body && record.mass > 0) body->SetMass(record.mass);
  if (props_.text()) record.SetRecordProps(*props_.text());
  // The thing's own node knows these better than the record.
  if (auto* hands = node().Get<NetworkGrabbing>()) record.gravity = hands->gravityStatus;
  record.isActive = node().active();
}

void RuntimeMadeObject::Stand() {
  auto* document = dynamic_cast<TPDocument*>(objectData.get());
  isSceneEnvironment = document && document->isUnityEnvironement;
  // Looks the kind up by mytype, which must be set before this.
  ElementKind::Named(mytype).Arrive(*this);
}

void RuntimeMadeObject::SetSpawnedFromApi(bool loaded) {
  SceneMaker* maker = TheMaker();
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
  SceneMaker* maker = TheMaker();
  // Hidden elements are gathered under a parent of their own, and shown ones under the content.
  if (maker) node().SetParent((node().shown() ? maker->contentParent : maker->InvisibleParent).Get());
}

// ---- for the whole room, and here

void RuntimeMadeObject::SetMyParent(Node* parent) {
  // Other devices know a node by the id of its NetView. A parent without one is sent as -1, just
  // like no parent at all.
  NetView* view = parent ? parent->Get<NetView>() : nullptr;
  Tell("RPC_SetParent", view ? view->id() : int32_t{-1});
}

void RuntimeMadeObject::ChangeMaterialsColors(const Color& color) {
  // Works on a copy; the shown properties change when ApplyProps reads the new text.
  QueltElementProps props = Props();
  props.SetPaint(color);
  SetElementProps(props.Write());
}

void RuntimeMadeObject::ShowName(const std::string& name) { myName = node().name = name; }

// ---- its properties

std::string RuntimeMadeObject::CurrentProps() const {
  // What the room has said goes before the record, and with neither the text is empty.
  return props_.text() ? *props_.text() : objectData ? objectData->RecordProps() : "";
}

// Features keep blocks in the element, which come with its record.
void RuntimeMadeObject::SetElementProps(const std::string& json) {
  // KeepExtras needs the blocks that came with the record, so CurrentProps is read when the action
  // runs, not when it is queued.
  WhenKnown({this, [this, json] { SetElementBlob(QueltBlob::KeepExtras(CurrentProps(), json)); }});
}

// Its looks change when the room says so. But whoever changes it next has to know, and features go ahead.
void RuntimeMadeObject::SetElementBlob(const std::string& json) {
  // Undo has to see the element as it was, so this comes before anything is changed.
  Changing.Get()(*this);
  toldBy = 0;
  props_.Set(CurrentProps(), json, Multiplayer::Client().Now());
  QueltRecords::Adopt(*this, json);
  if (pv)
    pv->Keep("RPC_Set_Element_Props", json);
  else
    RPC_Set_Element_Props(json, {});
}

void RuntimeMadeObject::RPC_Set_Element_Props(const std::string& json, const SentBy& by) {
  // Without a sender, a time of 0 marks a change made here. A sender who is another player with
  // actor 3 makes toldBy 3, and an unknown one makes it -1.
  const bool ours = by.sender ? by.sender->local : by.at == 0;
  toldBy = ours ? 0 : by.sender ? by.sender->actor : -1;
  if (props_.Hear(json, ours, by.at))
    pv->Keep("RPC_Set_Element_Props", *props_.text());
  else if (!ours)
    pv->view().DontCallAgain("RPC_Set_Element_Props");  // their text holds all that is ours
  ApplyProps();                                         // first: whoever hears of the change looks at them
  // Writes CurrentProps and not json, because Hear may have settled on another text than the one
  // that came.
  Author(by, [this](IQueltRecord& record) { record.SetRecordProps(CurrentProps()); });
}

void RuntimeMadeObject::ApplyProps() {
  const std::string properties = CurrentProps();
  *shownProps_ = Record::Read<QueltElementProps>(*QueltObjectRecord::Blob(properties)).OrDefault();
  // Listeners read Props(), so shownProps_ has to be replaced before they are told.
  PropsChanged();
  QueltRecords::Adopt(*this, properties);
}
