#pragma once
#include <map>
#include <set>

#include "app/backend/records/Animations.h"
#include "app/backend/records/ToolBoxBTN.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Event.h"
#include "base/Only.h"
#include "engine/models/Model.h"

class RoomPlayer;

// A model that an element has loaded. Others that want the same file copy it.
struct SpawnedObject final : Object {
  std::string apiID;
  Ref<RuntimeMadeObject> runtimemade;
  Ref<Node> model;
  std::string link;  // the file's address
  Own<Model> gltfImporter;
};

// An element as it came from the backend.
struct Apiobject {
  Ref<RuntimeMadeObject> myobject;
  std::string ApiId;
};

// Puts a world together from the scene that its makers saved, and knows what stands in it. The first one in a room
// places everything for all; what it shows, everybody builds on their own device, a few elements at a time. The room
// opens for each of them when all of it is there.
class SceneMaker final : public Component {
 public:
  static constexpr const char* PlacedCountKey = "quelt.placed";  // of the room: how many elements stand in it
  static inline Only<SceneMaker> Instance;                       // none outside a world

  Ref<Node> AllObjectsParent;  // of all elements, by way of those below
  Ref<Node> contentParent, lightParent, cameraParent, documentParent, textParent, charachterParent, environementParent;
  Ref<Node> InvisibleParent;  // of those that are switched off
  void BuildParents();
  Node* ParentFor(std::string_view kind) const;  // none: it stays where it is

  // ---- the level
  std::shared_ptr<const TP> myTP;
  bool IsAPIDataReady = false, isMasterAtStart = false;
  Event<> OnAPIDataReady;
  // Animations that were saved apart from their elements, once those are here.
  static inline PerRun<Event<const std::vector<TPAnimation>&>> AnimationsRead;
  Task<Reading<TP>> GetSceneDetailsComplete(int scene);
  void UseDetails(TP details);       // and place it all, if that is ours to do
  void UseSaved(TP details);         // of what stands here already: nothing is placed
  void UseNoDetails();               // nothing was ever saved
  bool ExpectsSurroundings() const;  // they may still come
  static void KeepNewestCopies(TP& level);
  const IQueltRecord* FindObjectDataByApiID(const std::string& id) const;

  // ---- placing, for everybody in the room
  Task<> spawnTPModels(bool missingOnly);                          // what stands there already is never placed again
  Task<> SpawnEnvironmentIfMissing(EnvironementTransform wanted);  // the place in which it plays
  // With its id alone when everybody has the record, else with the record.
  Task<Ref<Node>> SpawnSavedElement(std::shared_ptr<const IQueltRecord> record, bool isLoadedFromApi,
                                    bool byPlay = false);
  // Something new, by who makes the space. It knows its record at once, and it can be undone.
  Task<Ref<RuntimeMadeObject>> PlaceNew(std::shared_ptr<IQueltRecord> record);
  static std::optional<int> PlacedCount();  // none: the level was never placed to its end

  // ---- building
  static constexpr double SpawnGiveUpSeconds = 60, QuietSeconds = 10;
  int warmedUpModels = 0, totalObjectsToLoad = 0;
  void AddObjectToQueue(RuntimeMadeObject& element);
  void RemoveObjectFromQueue(RuntimeMadeObject& element);  // it is built, or never will be
  void NoteDirectSpawn(RuntimeMadeObject& element);        // it is built without the queue
  void AddTotalObjectsToLoad(int count);
  bool Settled() const { return spawningQueue.empty() && warmedUpModels >= totalObjectsToLoad; }

  // ---- until the room opens
  enum class LoadPhase { None, Spawn, Animations, Events, Finishing };
  static constexpr float CompressUnderCoverSeconds = 15, WarmupUnderCoverSeconds = 10;
  bool IsSceneFullyLoaded = false;
  LoadPhase currentLoadPhase = LoadPhase::None;
  std::string LoadMessage;
  float LoadFraction = -1;  // of the whole way; below 0 before the first message
  // Phases never go back, nor does the fraction. `Spawn` counts by itself.
  void SetLoadingStatus(LoadPhase phase, std::string message, int done = -1, int total = -1);
  static float BandStart(LoadPhase phase);
  static float BandEnd(LoadPhase phase);
  std::string WhatIsMissing() const;

  // ---- what people can put into it
  Event<const ToolBoxBTN&> ToolFound;
  std::vector<std::string> envObjectsInMenu;  // files of the models that the tool box has
  void Spawn3DToMenu(const std::string& file, const std::string& image, const EnvironementObject& model);

  // ---- what was loaded
  std::vector<Apiobject> ApiLoadedObjects;
  std::vector<Own<SpawnedObject>> my3DModels;
  void AddSpawnedObject(const Own<SpawnedObject>& model);
  SpawnedObject* findObjectByLink(std::string_view link) const;  // the first one
  std::vector<Own<SpawnedObject>> findObjectsByLink(std::string_view link) const;
  bool DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element);
  static std::string getFileFormat(std::string_view link);  // without the point

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  struct Flight {
    Ref<RuntimeMadeObject> element;
    double since;
  };
  // As long as it lives, somebody on this device places elements.
  struct Placing {
    explicit Placing(SceneMaker& of) : maker(of) { ++maker.placing_; }
    ~Placing() { --maker.placing_; }
    SceneMaker& maker;
  };
  void NoteRows();
  void PlaceIfOurs();
  Task<> PlaceWhatTheHostLeft();
  Task<> TrySpawn(std::shared_ptr<const IQueltRecord> record);
  void PublishPlacedCount();

  void DispatchSpawns();
  void ReleaseStuckSpawns();
  bool MayStart(const RuntimeMadeObject& element) const;
  Routine WatchQueue();

  Routine OpenRoom();
  Routine AwaitElements();
  Routine AwaitLastPieces();
  bool AllPlaced(double quiet) const;
  Task<> FetchSceneAnimations();

  Routine getSceneData(int scene);
  void OnGetSceneDetails(const TP& scene);
  void checkTpOwner(const TP* scene);
  void OnFailedToDownloadObject(const std::string& why);

  std::map<std::string, const IQueltRecord*, std::less<>> records_;  // of the level, by the elements' ids
  std::vector<const IQueltRecord*> rows_;                            // those that are placed, in their order
  std::set<std::string> beingPlaced_;
  int listedObjects = -1;                     // of the level; below 0 until that is known
  int placing_ = 0;                           // passes under way
  bool hasBegun_ = false, placedIt_ = false;  // this device has placed the level, or the rest of it
  double nextPlacedCheck = 0;

  std::vector<Ref<RuntimeMadeObject>> spawningQueue, directSpawns;
  std::vector<Flight> spawnsInFlight;
  bool dispatching = false, dispatchAgain = false, finishedLoading = false;
  std::vector<TPAnimation> bulkSceneAnimations;
  std::map<std::string, std::vector<Own<SpawnedObject>>, std::less<>> modelsByLink_;
};
