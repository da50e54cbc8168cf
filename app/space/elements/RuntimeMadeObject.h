#pragma once
#include "app/backend/records/SceneDocument.h"
#include "app/network/NetView.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/SharedProps.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Boxed.h"
#include "engine/models/Model.h"

class ElementFeatureBase;
class MeshRenderer;
struct QueltElementProps;

// An element of a space: whatever its makers have put there. Everyone in the room has a copy, which finds its own
// record and builds what the record says.
class RuntimeMadeObject final : public Component, public SpawnHandler, public WorldThing {
 public:
  RuntimeMadeObject();
  RuntimeMadeObject(const RuntimeMadeObject& other);
  ~RuntimeMadeObject() override;

  static inline PerRun<std::vector<RuntimeMadeObject*>> All;  // in the order in which they came
  static inline PerRun<int> ContentVersion;                   // rises with each that comes, is built or goes
  static void ContentChanged() { ++ContentVersion.Get(); }
  static RuntimeMadeObject* WithId(std::string_view id);  // of the backend
  // Into a list that its owner uses again and again.
  static std::vector<RuntimeMadeObject*>& CopyAll(std::vector<RuntimeMadeObject*>& list, bool shownOnly = false);
  static void ForgetAll() { All->clear(); }

  std::string myName, mytype, spawnedLink;
  std::string objectApiID;  // the backend's
  std::shared_ptr<IQueltRecord> objectData;
  bool env = false, isBoxCollider = true, isTrigger = false, isKinematic = true, isMeshVisible = true;
  bool isRBPosFrozen = false, isRBRotFrozen = false, isSceneEnvironment = false, isLoadedFromApi = false;
  bool beingDeleted = false;
  // Its record is on its way. What the room calls meanwhile, on any of its components, waits for that.
  bool awaitingRecord = false;
  void WhenKnown(Action<> then);  // at once, if its record is here

  // The properties that the inspector and the features have set, for the whole room.
  std::string CurrentProps() const;
  void SetElementProps(const std::string& json);                   // the inspector's part alone
  void SetElementBlob(const std::string& json);                    // all of it
  const QueltElementProps& Props() const { return *shownProps_; }  // the inspector's part, as the room has told it
  Event<> PropsChanged;
  std::vector<ElementFeatureBase*> features;  // by QueltRecords, as these properties say
  int propsTurn = 0;

  static std::string FilmAddress(const std::string& link);  // a file here, or where to fetch it from
  // Its film or its sounds, for those whom its properties name, or for the whole room.
  void SetMediaPlaying(bool playing);
  void SetMediaTime(float seconds);
  void SetMediaPlayingForRoom(bool playing);
  void SetMediaTimeForRoom(float seconds);

  // ---- for the whole room
  // Calls what any of its components answers to, as those who make the space: that is saved, and can be undone.
  template <class... Args>
  void Tell(std::string_view call, const Args&... args) {
    Changing.Get()(*this);
    if (pv) pv->Keep(call, args...);
  }
  // The same, as scripts and games do: it is never saved, and what its makers said stays known.
  template <class... Args>
  void Play(std::string_view call, const Args&... args) {
    if (pv) pv->Keep(std::string(Calls::ByPlay).append(call), args...);
  }
  // Who answers a call notes in the record what its makers want: `Author(by, [&](auto& record) { ... })`.
  template <class Row = IQueltRecord, class F>
  void Author(const SentBy& by, F change) {
    auto* record = by.play ? nullptr : dynamic_cast<Row*>(objectData.get());
    if (!record) return;
    change(*record);
    Authored.Get()(*this);
  }
  static inline PerRun<Event<RuntimeMadeObject&>> Changing;     // somebody here is about to, for undo
  static inline PerRun<Event<RuntimeMadeObject&>> Authored;     // its record was changed, by whomever
  static inline PerRun<Event<RuntimeMadeObject&>> Placed;       // somebody here has put it there
  static inline PerRun<Event<RuntimeMadeObject&>> Deleting;     // somebody here is about to
  static inline PerRun<Event<const RuntimeMadeObject&>> Going;  // somebody else does, with all that hangs under it
  int32_t toldBy = 0;  // who has changed its properties last, or deletes it. 0: the person here; -1: nobody knows

  void SetPhotonName(const std::string& name) { Tell("RPC_SetName", name); }
  void SetPhotonActive(bool active) { Tell("RPC_SetActive", active); }
  void SetMyParent(Node* parent);  // something that the room knows, or none
  void ChangeMaterialsColors(const Color& color);
  // The same, here alone.
  void ShowName(const std::string& name);
  void SetMeshRenderer(bool visible);
  RuntimeMadeObject* HangsUnder() const;  // another element, or none
  // Another element that hangs under this one is no part of it.
  static bool Holds(const Node& element, const Component& part);
  bool IsSeen() const;  // what hangs under something hidden is hidden with it
  void ShowParts();     // as far as they are to be seen
  Event<bool> onVisibilityChanged;

  // As its makers have left it; none where it can't be copied. What play copies or deletes is so for the players alone:
  // the space is saved without the one and with the other.
  Task<Ref<Node>> CloneObjectAt(Vector3 place, bool byPlay = false);
  void OnClickDelete(bool byPlay = false);  // as soon as it is ours
  void DeleteOurs();
  void KeepAfterAll() { beingDeleted = false; }  // whoever has it doesn't give it away
  bool MadeByPlay() const { return madeByPlay_; }

  // ---- for the kinds of elements
  void AddToObjectSpawnQueue();                       // builds it in its turn
  void StartContent(std::vector<std::string> links);  // the same with a model, once its files are here
  void CreateObject();                                // its turn has come
  void CreateModel();
  void Built();  // what its kind shows is there, or never will be
  void OnFinishLoadingImages();
  Event<> ContentBuilt;
  Task<> ChildRec();  // what people bump into, from what they see of it

  std::string_view UseWith() const override;
  void OnCreate() override;
  void OnSpawned(NetView& view) override;
  bool OnUnheard() override;
  void OnDestroy() override;

 private:
  // ---- the record
  Task<> AwaitWorld();
  void FindRecord();
  void Arrive(const std::string& name, const std::string& link, const std::string& kind,
              std::shared_ptr<IQueltRecord> record);
  void TakeFromRecord();
  void Stand();
  void RPC_Photon_Props_and_spawn(const std::string& name, const std::string& link, const std::string& kind,
                                  const std::string& json, const SentBy& by);
  void RPC_Deleted(const SentBy& by);
  void NoteGoing(bool byPlay);  // with all that hangs under it
  void SetSpawnedFromApi(bool loaded);
  void RPC_Photon_Props(const std::string& name);
  void RPC_Set_Element_Props(const std::string& json, const SentBy& by);
  void SetTypeManualy(const std::string& kind) { mytype = kind; }
  void ApplyProps();

  // ---- what plays
  enum class Hearers { AsItsPropertiesSay, Room };
  void TellMedia(std::string_view call, RoomValue value, Hearers hearers);
  void TellPlaying(bool playing, Hearers hearers);
  void RPC_Set_Media_Playing(bool playing, const SentBy& by);
  void RPC_Set_Media_Time(float seconds, const SentBy& by);

  // ---- the content
  void OnFailedToDownloadObject(const std::string& why);
  Task<> GLTFCreateObject(std::string path, Own<Model> import);  // none: from its file
  void OnMaterialsLoad(Node& model, const Own<Model>& import);
  Task<> WearPicture(std::string link, Ref<MeshRenderer> part);
  void SayModelFailed(const std::string& why);
  Task<> ForgetDelete();
  Task<> addColliderToParts();

  Ref<NetView> pv;
  SharedProps props_;
  Boxed<QueltElementProps> shownProps_;
  std::vector<Action<>> whenKnown_;
  int bornInVisit = 0, rebuilds_ = 0;
  bool isSpawnInFlight = false, madeByPlay_ = false, goesByPlay_ = false, goneByPlay_ = false;
};
