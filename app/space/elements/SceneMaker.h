#pragma once
#include <map>

#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Event.h"
#include "base/PerRun.h"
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
// places everything for all; what it shows, everybody builds on their own device, a few elements at a time.
class SceneMaker final : public Component {
 public:
  static constexpr const char* PlacedCountKey = "quelt.placed";  // of the room: how many elements stand in it
  static constexpr double SpawnGiveUpSeconds = 60, QuietSeconds = 10, AtMostSeconds = 120;
  static inline PerRun<Ref<SceneMaker>> Instance;  // none outside a world

  Ref<Node> AllObjectsParent;  // of all elements, by way of those below
  Ref<Node> contentParent, lightParent, cameraParent, documentParent, textParent, charachterParent, environementParent;
  Ref<Node> InvisibleParent;  // of what is hidden from the start
  void BuildParents();
  Node* ParentFor(std::string_view kind) const;  // none: it stays where it is

  // ---- the level
  std::shared_ptr<const TP> myTP;
  bool IsAPIDataReady = false, isMasterAtStart = false, IsSceneFullyLoaded = false;
  Event<> OnAPIDataReady;
  void UseDetails(TP details);  // and place it all, if that is ours to do
  static void KeepNewestCopies(TP& level);
  const IQueltRecord* FindObjectDataByApiID(const std::string& id) const;

  // ---- placing, for everybody in the room
  Task<> spawnTPModels(bool missingOnly);
  // With its id alone when everybody has the record, else with the record.
  Task<Ref<Node>> SpawnSavedElement(std::shared_ptr<const IQueltRecord> record, bool isLoadedFromApi);
  static std::optional<int> PlacedCount();

  // ---- building
  int warmedUpModels = 0, totalObjectsToLoad = 0;
  void AddObjectToQueue(RuntimeMadeObject& element);
  void RemoveObjectFromQueue(RuntimeMadeObject& element);  // it is built, or never will be
  void NoteDirectSpawn(RuntimeMadeObject& element);
  void AddTotalObjectsToLoad(int count);
  // Whoever plays here comes in and gets dressed before the world counts as loaded.
  int PendingPlayers = 0;
  std::vector<Ref<Node>> loadingAvatars;
  bool PeopleReady();
  bool Settled() const { return spawningQueue.empty() && warmedUpModels >= totalObjectsToLoad; }

  // ---- what was loaded
  std::vector<Apiobject> ApiLoadedObjects;
  std::vector<Own<SpawnedObject>> my3DModels;
  void AddSpawnedObject(const Own<SpawnedObject>& model);
  SpawnedObject* findObjectByLink(std::string_view link) const;  // the first one
  std::vector<Own<SpawnedObject>> findObjectsByLink(std::string_view link) const;
  bool DeleteObjectByLinkAndModel(std::string_view link, const RuntimeMadeObject& element);
  RuntimeMadeObject* FindObjectByApiId(std::string_view id) const;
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
  void DispatchSpawns();
  void ReleaseStuckSpawns();
  bool MayStart(const RuntimeMadeObject& element) const;
  Routine WaitUntilLoaded();
  void PublishPlacedCount();
  void OnMasterChanged(RoomPlayer* master);
  Routine PlaceWhatTheHostLeft();

  std::vector<Ref<RuntimeMadeObject>> spawningQueue, directSpawns;
  std::vector<Flight> spawnsInFlight;
  bool dispatching = false, dispatchAgain = false, placing_ = false;
  double nextPlacedCheck = 0;
  std::map<std::string, std::vector<Own<SpawnedObject>>, std::less<>> modelsByLink_;
};
