#pragma once
#include "app/blocks/language/ScriptEffects.h"
#include "app/network/NetView.h"
#include "base/Only.h"
#include "base/data/Record.h"
#include "rooms/Cause.h"

// Brings the effects of scripts to those in the room whom they are for. Those that last are kept by the room for who
// comes later. Where it is otherwise for some people alone, their own values keep it under the same names, until the
// next such effect for everybody: they may come back.
class RoomEffects final : public Component {
 public:
  static inline Only<RoomEffects> Instance;

  void ApplyKeptEffects(bool runs);  // whether any page does: else nothing is left of them
  void ForgetKeptEffects();
  static bool HoldsForAll(std::string_view kind, const Node* thing = nullptr);  // an effect that lasts
  void OnCreate() override;
  void OnDestroy() override;

 private:
  RoomView& view() const { return node().Get<NetView>()->view(); }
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
  struct Late {
    std::string kind, payload;
    int32_t actor = 0, depth = 0;
    FIELDS(kind, payload, actor, depth)
  };
  void HearLate(RoomPlayer* by, const Late& effect);
  void RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor, int32_t depth,
                  const SentBy& by);
  Routine ApplyOnceKnown(std::string kind, std::string payload, int32_t triggerActor, int32_t depth,
                         Ref<RoomPlayer> by);
};
