#pragma once
#include <optional>

#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"

// Says how a room is lit. The space itself, the look that its makers chose, the night and a picture as sky each say
// only what they want; the last of them counts. All of it is worked out anew after every change, so that nobody brings
// back what another one has left.
class RoomLight {
 public:
  enum Who : uint8_t { Baked, Look, Night, Picture, Hall, Whos };  // the hall: one stands there, not in the room
  struct Sun {
    Quaternion turn;
    Color color;
    float intensity = 1;
  };
  struct Fog {
    Color color;
    float density = 0;  // none
  };
  struct Wish {  // what isn't set stays as the one before has it
    Own<Material> sky = {};
    std::optional<Harmonics> ambient = {};
    std::optional<std::vector<LightGrid>> grids = {};
    std::optional<Fog> fog = {};
    std::optional<Sun> sun = {};
    std::optional<Bounds> shadowBox = {};
  };
  static void Say(Who who, Wish wish);
  static void Forget(Who who);
  // A space stands and has set its own surroundings. All others begin there.
  static void SpaceStands(Light* sun);
  static const Environment& Space();  // as the space itself is
  static Light* sun();                // of the room; those that people place are no part of it
  static inline PerRun<Event<>> Changed;
  static inline PerRun<Event<>> Stands;  // a space does

 private:
  static void Apply();
};
