// The order in which elements are built on this device.
#include <algorithm>

#include "app/interface/kit/DeviceManager.h"
#include "app/space/elements/SavedElements.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

// Adding an element twice leaves one entry. It stays in the queue while it is being built and
// leaves only through RemoveObjectFromQueue, so an empty queue means that nothing is under way
// either.
void SceneMaker::AddObjectToQueue(RuntimeMadeObject& element) {
  if (std::ranges::find(spawningQueue, &element) == spawningQueue.end()) spawningQueue.emplace_back(&element);
  DispatchSpawns();
}

void SceneMaker::RemoveObjectFromQueue(RuntimeMadeObject& element) {
  RuntimeMadeObject::ContentChanged();
  // An end that is told twice counts once.
  if (std::erase(spawningQueue, &element) || std::erase(directSpawns, &element)) ++warmedUpModels;
  // This frees the place in flight before the next dispatch, which may then start an element that
  // waited for the same file.
  std::erase_if(spawnsInFlight, [&](const Flight& one) { return one.element == &element; });
  DispatchSpawns();
}

void SceneMaker::NoteDirectSpawn(RuntimeMadeObject& element) {
  if (std::ranges::find(spawningQueue, &element) != spawningQueue.end() || std::ranges::find(directSpawns, &element) != directSpawns.end()) return;
  directSpawns.emplace_back(&element);
  AddTotalObjectsToLoad(1);
}

// Whoever was master at the start has no total to reach, and after the opening nobody has. Settled
// therefore compares with >=, as warmedUpModels goes on counting.
void SceneMaker::AddTotalObjectsToLoad(int count) {
  if (!isMasterAtStart && !IsSceneFullyLoaded) totalObjectsToLoad += count;
}

// Models have a smaller limit than elements as a whole. Off the desktop, with two models in
// flight, a third has to wait, but a light could still take the last of the three places.
bool SceneMaker::MayStart(const RuntimeMadeObject& element) const {
  const size_t models = DeviceManager::IsDesktop() ? 4 : 2;
  size_t inFlight = 0;
  for (const Flight& one : spawnsInFlight) {
    // Of two with the same file the second is made from what the first has read.
    if (one.element == &element || (!element.spawnedLink.empty() && one.element->spawnedLink == element.spawnedLink)) return false;
    inFlight += SavedElement::IsModel(one.element->mytype);
  }
  return inFlight < models || !SavedElement::IsModel(element.mytype);
}

void SceneMaker::DispatchSpawns() {
  // Who is done at once comes back here from within the call.
  dispatchAgain = true;
  if (dispatching) return;
  dispatching = true;
  const size_t most = DeviceManager::IsDesktop() ? 8 : 3;
  while (std::exchange(dispatchAgain, false)) {
    std::erase_if(spawningQueue, [](const auto& element) { return !element; });
    std::erase_if(spawnsInFlight, [](const Flight& one) { return !one.element; });
    // A nested call sets dispatchAgain and may have changed the queue, so the index is given up
    // and the pass starts again from the front.
    for (size_t i = 0; i < spawningQueue.size() && spawnsInFlight.size() < most && !dispatchAgain; ++i) {
      Ref<RuntimeMadeObject> element = spawningQueue[i];
      if (!element || !MayStart(*element)) continue;
      // The flight has to be noted before CreateObject: an element that is done within the call
      // removes it again, and noting it afterwards would leave an entry that holds a place.
      spawnsInFlight.push_back({element, Clock::RealTime()});
      element->CreateObject();
    }
  }
  dispatching = false;
}

void SceneMaker::ReleaseStuckSpawns() {
  // It goes through a copy, because RemoveObjectFromQueue erases from spawnsInFlight. The time
  // counts from the start of building, not from when the element was queued, and one that is let
  // go still counts as warmed up.
  for (const Flight& one : std::vector(spawnsInFlight)) {
    if (!one.element || Clock::RealTime() - one.since <= SpawnGiveUpSeconds) continue;
    Log::Warning("[SceneMaker] '" + one.element->node().name + "' never finished loading after 60s; letting it go.");
    RemoveObjectFromQueue(*one.element);
  }
  DispatchSpawns();
}

bool SceneMaker::PeopleReady() {
  std::erase_if(loadingAvatars, [](const auto& avatar) { return !avatar; });
  return PendingPlayers == 0 && loadingAvatars.empty();
}

Routine SceneMaker::WaitUntilLoaded() {
  const double start = Clock::RealTime();
  double changed = start;
  std::pair<int, int> before;
  while (Clock::RealTime() - start < AtMostSeconds) {
    // As long as anything is queued the quiet time stays near zero. It begins when the queue is
    // empty and both counts stand still.
    if (std::pair now(warmedUpModels, totalObjectsToLoad); now != before || !spawningQueue.empty()) before = now, changed = Clock::RealTime();
    double quiet = Clock::RealTime() - changed;
    // Elements that were announced but never come don't keep anybody waiting.
    if (!placing_ && quiet > QuietSeconds) totalObjectsToLoad = warmedUpModels;
    // Without a placed count INT32_MAX can't be reached, so only five quiet seconds will do. With
    // a count of 12, the twelfth element ends the wait for more at once.
    bool allHere = isMasterAtStart ? !placing_ : quiet > 5 || static_cast<int>(RuntimeMadeObject::All->size()) >= PlacedCount().value_or(INT32_MAX);
    if (allHere && Settled() && PeopleReady()) break;
    co_await Seconds(0.1f);
    ReleaseStuckSpawns();
  }
  IsSceneFullyLoaded = true;
}
