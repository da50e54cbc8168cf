#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

// The way into a world, from the choice to the room.
class QueltEntry {
 public:
  static constexpr std::string_view HostName = "QueltEntryLoader";
  static inline PerRun<bool> IsEntering{false};
  static inline PerRun<Event<>> Began;
  static void Begin();    // to what SceneData and TPSaver say; nothing while another one is under way
  static void Done();     // the room is joined, or the entry was given up
  static void Abandon();  // and the screen is free again

 private:
  static inline Only<Node> entryHost;
};
