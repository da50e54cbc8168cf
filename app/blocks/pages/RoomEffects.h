#pragma once
#include "app/blocks/language/ScriptEffects.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Only.h"
#include "base/data/Record.h"
#include "engine/scene/Component.h"
#include "rooms/Cause.h"

// Brings the effects of scripts to those in the room whom they are for, also where lines are down. Those that last are
// values of the room, which all devices follow. Where it is otherwise for some people alone, their own values say so
// under the same names, until the next such effect for everybody.
class RoomEffects final : public Component {
 public:
  static inline Only<RoomEffects> Instance;

  void ApplyKeptEffects(bool runs);  // whether any page does: else nothing is left of them
  void ForgetKeptEffects();
  static bool HoldsForAll(std::string_view kind, const Node* thing = nullptr);  // an effect that lasts
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void SendEffect(const std::string& kind, const std::string& payload, const Audience& audience, const ScriptRun& run);
  static void Apply(std::string_view name, bool on);
  void NoteKept(Cause cause);
  std::vector<std::string> before_;  // what was kept when our line dropped
  struct Kept {
    std::string kind, payload;
    std::optional<std::vector<int32_t>> people;  // none: everybody
    FIELDS(kind, payload, people)
  };
  static void KeepForLaterPlayers(RoomPlayer* by, const Kept& effect);
  static constexpr const char* Prefix = "cn_fx_";
  const Own<Quelt::Creator::RoomEntries<std::string>> forAll_ = Make<Quelt::Creator::RoomEntries<std::string>>(Prefix);
  void Follow(const std::string& name);
  void FollowMine(RoomPlayer* player, const RoomTable& changes);
  struct Told {
    std::string kind, payload;
    int32_t actor = 0, depth = 0;
    int64_t at = 0;  // by the room's clock
    FIELDS(kind, payload, actor, depth, at)
  };
  void Hear(RoomPlayer* by, const Told& effect);
  Routine ApplyOnceKnown(Told effect, Ref<RoomPlayer> by);
};
