#pragma once
#include <set>

#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/VariablesManager.h"
#include "app/network/NetView.h"
#include "base/Only.h"
#include "base/Task.h"

// Keeps variables the same for everybody in the room, and brings the effects of scripts to those whom they are for.
// What scripts change counts here at once. The master's values win: others send theirs to the master, who tells all.
class PhotonCobblenewSync final : public Component {
 public:
  static constexpr int32_t ViewId = 11;  // of every world: a fixed part of the room, so nobody has to tell it
  static constexpr std::string_view KeptFreeze = "cn_fx_freeze", KeptHighlightPrefix = "cn_fx_hl_";
  static inline Only<PhotonCobblenewSync> Instance;

  // Starts and stops a page on every device. One that knows only an older version of it fetches it first.
  void BroadcastPlay(const std::string& pageId, int64_t pageVersion);
  void BroadcastStopPage(const std::string& pageId);
  void BroadcastStop();  // all of them
  void CatchUp();        // once our pages are here: asks for what scripts did before we came
  void ForgetKeptEffects();

  void OnCreate() override;
  void OnDestroy() override;

 private:
  struct Entry {
    std::string PageId, Key, Value;
    FIELDS(Named("p", PageId), Named("k", Key), Named("v", Value))
  };
  RoomView& view() const { return node().Get<NetView>()->view(); }
  void TellVariables(const std::vector<VariableNews>& news);
  void TellReset(const std::string& pageId);
  void SendEffect(const std::string& kind, const std::string& payload, const Audience& audience, const ScriptRun& run);
  static void KeepForLaterPlayers(const std::string& kind, const std::string& payload);
  void ApplyKeptEffects();
  void OnLeft(RoomPlayer& player);

  Task<> Start(std::string pageId, int64_t pageVersion, bool joining);
  void RPC_StartScript(const std::string& pageId, int32_t version, int32_t pageVersion);
  void RPC_StopPage(const std::string& pageId);
  void RPC_StopAll();
  void RPC_LateJoinComplete() { catchingUp_ = false; }
  void RPC_SetVariable(const std::string& pageId, const std::string& key, const std::string& value, const SentBy& by);
  void RPC_ChangeVariableBy(const std::string& pageId, const std::string& key, const std::string& delta);
  void RPC_ResetAllVariables(const std::string& pageId);
  void RPC_RequestLateJoinSupplement(int32_t requester, const SentBy& by);
  void RPC_ReplayVariableBatch(const std::string& json, const SentBy& by);
  void RPC_Effect(const std::string& kind, const std::string& payload, int32_t triggerActor, int32_t depth);

  int32_t scriptVersion_ = 0;     // counts the starts
  bool catchingUp_ = false;       // what starts now runs in the room already
  std::set<std::string> wanted_;  // to run, as far as the room has said
};
