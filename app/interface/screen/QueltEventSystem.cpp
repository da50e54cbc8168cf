/*
 * Keeps one event system through all scenes and removes others that it finds. Ensure makes it on
 * the first call, and RetireOthers clears a scene of its own ones and makes the kept one current
 * again.
 */
#include "app/interface/screen/QueltEventSystem.h"

#include "base/Only.h"
#include "engine/interface/canvas/PointerModule.h"

namespace Quelt::UI {

namespace {
Only<EventSystem> kept;
}

void QueltEventSystem::Bootstrap() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>(&OnSceneLoaded));
  Ensure();
}

EventSystem& QueltEventSystem::Ensure() {
  if (EventSystem* system = kept.Get()) return *system;
  Node& node = Scenes::Kept().Add("EventSystem (QUELT)");
  EventSystem& system = node.Add<EventSystem>();
  kept = system;
  node.Add<PointerModule>();
  system.MakeCurrent();
  return system;
}

void QueltEventSystem::RetireOthers(Scene& scene) {
  EventSystem& keep = Ensure();
  for (EventSystem* other : scene.top().AllBelow<EventSystem>()) Retire(other, keep);
  // The current one may stand outside this scene, where the loop above didn't find it.
  Retire(EventSystem::Current(), keep);
  keep.MakeCurrent();
}

void QueltEventSystem::Retire(EventSystem* other, EventSystem& keep) {
  if (!other || other == &keep) return;
  // The kept system takes over the threshold of the one that goes; with several, the last one
  // counts.
  keep.dragThreshold = other->dragThreshold;
  // Goes through a copy, since destroying a module changes the node's own list.
  for (const Own<Component>& component :
       std::vector(other->node().components().begin(), other->node().components().end())) {
    if (auto* module = dynamic_cast<InputModule*>(component.Get())) DestroyNow(*module);
  }
  DestroyNow(*other);
}

}  // namespace Quelt::UI
