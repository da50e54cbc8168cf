#pragma once
#include <set>

#include "app/backend/records/Animations.h"
#include "app/backend/records/ToolBoxBTN.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/LoadedModels.h"
#include "app/space/elements/scene/SavedLevel.h"
#include "app/space/elements/scene/SpawnQueue.h"
#include "app/space/nodes/LoadingStatus.h"
#include "base/Event.h"
#include "base/Only.h"

class RoomPlayer;

// An element as it came from the backend.
struct Apiobject {
  Ref<RuntimeMadeObject> myobject;
  std::string ApiId;
};

// Puts a world together from the scene that its makers saved, and knows what stands in it. The first one in a room
// places everything for all; what it shows, everybody builds on their own device, a few elements at a time. The room
// opens for each of them when all of it is there.
class SceneMaker final : public Component,
                         public SavedLevel,
                         public SpawnQueue,
                         public LoadingStatus,
                         public LoadedModels {
 public:
  static constexpr const char* PlacedCountKey = "quelt.placed";  // of the room: how many elements stand in it
  static inline Only<SceneMaker> Instance;                       // none outside a world

  Ref<Node> AllObjectsParent;  // of all elements, by way of those below
  Ref<Node> contentParent, lightParent, cameraParent, documentParent, textParent, charachterParent, environementParent;
  Ref<Node> InvisibleParent;  // of those that are switched off
  void BuildParents();
  Node* ParentFor(std::string_view kind) const;  // none: it stays where it is

  // ---- the level
  bool IsAPIDataReady = false, isMasterAtStart = false;
  Event<> OnAPIDataReady;
  // Animations that were saved apart from their elements, once those are here.
  static inline PerRun<Event<const std::vector<TPAnimation>&>> AnimationsRead;
  bool AnimationsAreMissing() const { return animationsMissing; }  // they were saved, but couldn't be fetched yet
  void LoadObjects();  // fetches what was saved, until it is here, and uses it
  Task<Reading<TP>> GetSceneDetailsComplete(int scene);
  void UseDetails(TP details);       // and place it all, if that is ours to do; UseSaved places nothing
  void UseNoDetails();               // nothing was ever saved
  bool ExpectsSurroundings() const;  // they may still come

  // ---- placing, for everybody in the room
  Task<> spawnTPModels(bool missingOnly);                          // what stands there already is never placed again
  Task<> SpawnEnvironmentIfMissing(EnvironementTransform wanted);  // the place in which it plays
  // With its id alone when everybody has the record, else with the record.
  Task<Ref<Node>> SpawnSavedElement(std::shared_ptr<const IQueltRecord> record, bool isLoadedFromApi,
                                    bool byPlay = false);
  // Something new, by who makes the space. It knows its record at once, and it can be undone.
  Task<Ref<RuntimeMadeObject>> PlaceNew(std::shared_ptr<IQueltRecord> record);
  static std::optional<int> PlacedCount();  // none: the level was never placed to its end

  // ---- until the room opens
  static constexpr float CompressUnderCoverSeconds = 15, WarmupUnderCoverSeconds = 10;
  static constexpr double QuietSeconds = 10;  // without anything new: what was announced never comes
  bool IsSceneFullyLoaded = false;
  bool AllStands() const { return finishedLoading; }  // whatever is in the room stands here, maybe still without looks
  void SetLoadingStatus(LoadPhase phase, std::string message, int done = -1,
                        int total = -1);  // `Spawn` counts by itself
  std::string WhatIsMissing() const;

  // ---- what people can put into it
  Event<const ToolBoxBTN&> ToolFound;
  std::vector<std::string> envObjectsInMenu;  // files of the models that the tool box has
  void Spawn3DToMenu(const std::string& file, const std::string& image, const EnvironementObject& model);

  // ---- what was loaded
  std::vector<Apiobject> ApiLoadedObjects;

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  // As long as it lives, somebody on this device places elements.
  struct Placing {
    explicit Placing(SceneMaker& of) : maker(of) { ++maker.placing_; }
    ~Placing() { --maker.placing_; }
    SceneMaker& maker;
  };
  void PlaceIfOurs();
  Task<> PlaceWhatTheHostLeft();
  Task<> TrySpawn(std::shared_ptr<const IQueltRecord> record);
  void PublishPlacedCount();

  Routine WatchQueue();

  Routine OpenRoom();
  Routine AwaitElements();
  Routine AwaitLastPieces();
  bool AllPlaced(double quiet) const;
  Task<> FetchSceneAnimations();

  Routine Load();
  Routine getSceneData(int scene);
  void OnGetSceneDetails(const TP& scene);
  void checkTpOwner(const TP* scene);
  void OnFailedToDownloadObject(const std::string& why);

  std::set<std::string> beingPlaced_;
  int listedObjects = -1;                     // of the level; below 0 until that is known
  int placing_ = 0;                           // passes under way
  bool hasBegun_ = false, placedIt_ = false;  // this device has placed the level, or the rest of it
  double nextPlacedCheck = 0;

  bool finishedLoading = false;
  std::vector<TPAnimation> bulkSceneAnimations;
  bool animationsMissing = false;
};
