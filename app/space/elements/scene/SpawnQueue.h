#pragma once
#include <vector>

#include "base/Object.h"

class RuntimeMadeObject;

// Builds the elements of a world on this device, a few at a time, and counts them for the loading cover.
class SpawnQueue {
 public:
  static constexpr double SpawnGiveUpSeconds = 60;
  int warmedUpModels = 0, totalObjectsToLoad = 0;
  void AddObjectToQueue(RuntimeMadeObject& element);
  void RemoveObjectFromQueue(RuntimeMadeObject& element);  // it is built, or never will be
  void NoteDirectSpawn(RuntimeMadeObject& element);        // it is built without the queue
  void AddTotalObjectsToLoad(int count);
  bool Settled() const { return spawningQueue.empty() && warmedUpModels >= totalObjectsToLoad; }

 protected:
  void ReleaseStuckSpawns();
  size_t Queued() const { return spawningQueue.size(); }
  bool countsNewcomers = true;  // false once the total is known, or the room is open

 private:
  struct Flight {
    Ref<RuntimeMadeObject> element;
    double since;
  };
  void DispatchSpawns();
  bool MayStart(const RuntimeMadeObject& element) const;

  std::vector<Ref<RuntimeMadeObject>> spawningQueue, directSpawns;
  std::vector<Flight> spawnsInFlight;
  bool dispatching = false, dispatchAgain = false;
};
