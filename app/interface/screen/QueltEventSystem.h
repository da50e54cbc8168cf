#pragma once
#include "base/PerRun.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

// The one event system of the program. Those that scenes bring are retired.
class QueltEventSystem {
 public:
  static void Bootstrap();
  static EventSystem* Current() { return &Ensure(); }
  static EventSystem& Ensure();

  // Makes this kind of module the only one.
  template <std::derived_from<InputModule> T>
  static T& UseModule() {
    Node& node = Ensure().node();
    T* kept = nullptr;
    for (InputModule* module : node.AllBelow<InputModule>()) {
      if (!kept && dynamic_cast<T*>(module))
        kept = static_cast<T*>(module);
      else
        DestroyNow(*module);
    }
    return kept ? *kept : node.Add<T>();
  }
  static void RetireOthers(Scene& scene);
  static void Retire(EventSystem* other, EventSystem& keep);

 private:
  static void OnSceneLoaded(Scene& scene, SceneMode mode) { RetireOthers(scene); }
};

}  // namespace Quelt::UI
