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
  // What an effect leaves behind until another one ends it: somebody stands still, a thing is highlighted. The room
  // keeps it for those who come later.
  struct Lasting {
    std::string_view kept;  // its name in the room; that of the thing follows, if it is about one
    struct State {
      std::string thing;
      bool on = false;
    };
    std::optional<State> (*read)(const std::string& payload);  // none: this one leaves nothing
    std::string (*write)(const State& state);
  };
  // Sounds and gestures are over at once. Who hears of one after so many seconds, since a line was down, has missed it.
  static constexpr float Brief = 5;
  // With the types of the blocks that send it: from a learner's device it counts only where the scene has one.
  static void Register(std::string_view kind, Handler handler, std::vector<std::string_view> blocks,
                       std::optional<Lasting> lasting = {}, std::optional<float> lapses = {});
  static bool IsOver(std::string_view kind, double age);   // in seconds
  static const Lasting* LastingOf(std::string_view kind);  // none: it is over at once
  static std::string_view KindKept(
      std::string_view name);  // by what the room keeps of it; empty: that is something else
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
