/*
 * Starts waiting elements while there is room for them, and counts those that are done or given
 * up. An element stays in the queue while it is being made, and leaves it through
 * RemoveObjectFromQueue, which frees its place and looks for the next. Direct spawns are counted
 * in the same totals but take no place.
 */
#include "app/space/elements/scene/SpawnQueue.h"

#include <algorithm>

#include "app/interface/screen/DeviceManager.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"

void SpawnQueue::AddObjectToQueue(RuntimeMadeObject& element) {
  if (std::ranges::find(spawningQueue, &element) == spawningQueue.end()) {
    spawningQueue.emplace_back(&element);
    AddTotalObjectsToLoad(1);
  }
  DispatchSpawns();
}

void SpawnQueue::RemoveObjectFromQueue(RuntimeMadeObject& element) {
  RuntimeMadeObject::ContentChanged();
  // An end that is told twice counts once.
  if (std::erase(spawningQueue, &element) || std::erase(directSpawns, &element)) ++warmedUpModels;
  std::erase_if(spawnsInFlight, [&](const Flight& one) { return one.element == &element; });
  DispatchSpawns();
}

void SpawnQueue::NoteDirectSpawn(RuntimeMadeObject& element) {
  if (std::ranges::find(spawningQueue, &element) != spawningQueue.end() ||
      std::ranges::find(directSpawns, &element) != directSpawns.end())
    return;
  directSpawns.emplace_back(&element);
  AddTotalObjectsToLoad(1);
}

void SpawnQueue::AddTotalObjectsToLoad(int count) {
  if (countsNewcomers) totalObjectsToLoad += count;
}

bool SpawnQueue::MayStart(const RuntimeMadeObject& element) const {
  // The limit holds for models alone: with two in flight on a device that is no desktop, a third
  // waits, but another kind may start.
  const size_t models = DeviceManager::IsDesktop() ? 4 : 2;
  size_t inFlight = 0;
  for (const Flight& one : spawnsInFlight) {
    // Of two elements with the same file, the second is made from what the first has read.
    if (one.element == &element || (!element.spawnedLink.empty() && one.element->spawnedLink == element.spawnedLink))
      return false;
    inFlight += ElementKind::Named(one.element->mytype).isModel;
  }
  return inFlight < models || !ElementKind::Named(element.mytype).isModel;
}

void SpawnQueue::DispatchSpawns() {
  // An element that is done at once comes back here from within the call.
  dispatchAgain = true;
  if (dispatching) return;
  dispatching = true;
  const size_t most = DeviceManager::IsDesktop() ? 8 : 3;
  // A call from within CreateObject changes the lists, so the inner loop stops and the scan begins
  // again from the front.
  while (std::exchange(dispatchAgain, false)) {
    std::erase_if(spawningQueue, [](const auto& element) { return !element; });
    std::erase_if(spawnsInFlight, [](const Flight& one) { return !one.element; });
    for (size_t i = 0; i < spawningQueue.size() && spawnsInFlight.size() < most && !dispatchAgain; ++i) {
      Ref<RuntimeMadeObject> element = spawningQueue[i];
      if (!element || !MayStart(*element)) continue;
      // Noted before the call, since an element that is done at once removes its flight from
      // within CreateObject.
      spawnsInFlight.push_back({element, Clock::RealTime()});
      try {
        element->CreateObject();
      } catch (...) {
        LogEscaped("Building an element", std::current_exception());
        // A failed element counts as done too, or it would keep its place and the queue would
        // never empty.
        if (element) RemoveObjectFromQueue(*element);
      }
    }
  }
  dispatching = false;
}

void SpawnQueue::ReleaseStuckSpawns() {
  // Goes through a copy, because RemoveObjectFromQueue erases from the list itself.
  for (const Flight& one : std::vector(spawnsInFlight)) {
    if (!one.element || Clock::RealTime() - one.since <= SpawnGiveUpSeconds) continue;
    Log::Warning("[SceneMaker] '" + one.element->node().name + "' never finished loading after 60s; letting it go.");
    RemoveObjectFromQueue(*one.element);
  }
  DispatchSpawns();
}
