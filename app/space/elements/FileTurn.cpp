#include "app/space/elements/FileTurn.h"

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/nodes/ShownFile.h"
#include "engine/scene/Waits.h"

namespace {

// Nobody waits for it before the world.
Task<> FetchAgain(Ref<RuntimeMadeObject> element, std::string link, float after) {
  co_await RealSeconds(after);
  while (PersistentLoadingCamera::CoverUp()) co_await RealSeconds(1);
  if (element && element->spawnedLink == link) ElementKind::Named(element->mytype).Arrive(*element);
}

}  // namespace

void FileTurn::End(bool found) const {
  constexpr float FirstPause = 4;  // seconds; each further one is twice as long
  constexpr int Most = 5;          // what is missing for good isn't asked for again and again
  if (!element_) return;
  if (!IsStillWanted()) return element_->AddToObjectSpawnQueue();
  int& misses = element_->node().Need<ShownFile>().misses;
  if (found)
    misses = 0;
  else if (misses < Most)
    FetchAgain(element_, link_, std::ldexp(FirstPause, misses++)).Forget();
}
