#pragma once
#include "app/blocks/language/ScriptEffects.h"
#include "app/network/NetView.h"
#include "base/Only.h"

// Brings the effects of scripts to those in the room whom they are for. Freezing and highlighting everybody is kept by
// the room for those who come later.
class RoomEffects final : public Component {
 public:
  static constexpr std::string_view KeptFreeze = "cn_fx_freeze", KeptHighlightPrefix = "cn_fx_hl_";
  static inline Only<RoomEffects> Instance;

  void ApplyKeptEffects();
  void ForgetKeptEffects();
  void OnCreate() override;
  void OnDestroy() override;

 private:
  RoomView& view() const { return node().Get<NetView>()->view(); }
  void SendEffect(const std::string& kind, const std::string& payload, const Audience& audience, const ScriptRun& run);
  static void KeepForLaterPlayers(const std::string& kind, const std::string& payload);
  void RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor, int32_t depth);
};
