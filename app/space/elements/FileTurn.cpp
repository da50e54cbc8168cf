#include "app/space/elements/FileTurn.h"

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/space/nodes/ShownFile.h"
#include "engine/scene/Waits.h"

namespace {

// Nobody waits for it before the world.
Task<> FetchAgain(Ref<RuntimeMadeObject> element, std::string link, int misses) {
  co_await RealSeconds(std::pow(4.0f, static_cast<float>(misses)));
  while (PersistentLoadingCamera::CoverUp()) co_await RealSeconds(1);
  if (element && element->spawnedLink == link) element->AddToObjectSpawnQueue();
}

}  // namespace

void FileTurn::End(bool found) const {
  constexpr int Most = 3;  // what is missing for good isn't asked for again and again
  if (!element_) return;
  if (!IsStillWanted()) return element_->AddToObjectSpawnQueue();
  int& misses = element_->node().Need<ShownFile>().misses;
  if (found)
    misses = 0;
  else if (misses < Most)
    FetchAgain(element_, link_, ++misses).Forget();
}
