#pragma once
#include <span>

#include "app/blocks/language/ScriptAuthority.h"
#include "base/Action.h"

class RoomPlayer;

// What scripts do to other people's devices: show a message, teleport, highlight. A block sends an effect with a text
// to an audience; each device that it reaches applies it. `ScriptEffects::Register("freeze", &Freeze,
// {"players_freeze"})`.
class ScriptEffects {
 public:
  using Handler = void (*)(const std::string& payload, const ScriptRun& cause);
  // With the types of the blocks that send it: from a learner's device it counts only where the scene has one.
  static void Register(std::string_view kind, Handler handler, std::vector<std::string_view> blocks);
  static const std::vector<std::string_view>& BlocksOf(std::string_view kind);
  // A block does what others do as well: `Causes("present_cutscene", {"characters_say"})`, since films have words.
  static void Causes(std::string_view block, std::vector<std::string_view> others);
  // The same for what isn't a script: whether somebody's device does it at the moment.
  using Doing = bool (*)(const RoomPlayer* by);
  static void Causes(Doing doing, std::vector<std::string_view> blocks);
  static bool CausedBy(const RoomPlayer* by, std::span<const std::string_view> blocks);
  static std::vector<std::string_view> WithCauses(std::span<const std::string_view> blocks);
  static void Send(std::string_view kind, const std::string& payload, const Audience& audience, const ScriptRun* run);
  static void Apply(std::string_view kind, const std::string& payload, int32_t triggerActor, int32_t depth);

  // Carries effects to the others in the room. Said by whoever keeps the room's scripts in step.
  using Carrier = Action<const std::string&, const std::string&, const Audience&, const ScriptRun&>;
  static inline PerRun<Carrier> Transport;
};
