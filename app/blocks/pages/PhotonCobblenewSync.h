#pragma once
#include <set>

#include "app/blocks/pages/EditDeltas.h"
#include "app/network/NetView.h"
#include "base/AnyOf.h"
#include "base/Only.h"
#include "base/Task.h"
#include "rooms/Cause.h"

struct UnifiedPageDocument;

// Keeps what runs in the room in step. A page starts and stops on every device; the master starts those that begin by
// themselves, once for the room. Who comes, or comes back, asks for what runs, the variables and the pages' versions
// before their pages start. Whoever is alone leaves that in the room, and goes on there if they soon come back. Its
// node also carries the room's variables and effects.
class PhotonCobblenewSync final : public Component {
 public:
  static constexpr std::string_view AutoStartedProperty = "cn_autostarted";  // of the room: its pages were started
  static inline Only<PhotonCobblenewSync> Instance;

  static inline PerRun<Event<>> Revived;  // nobody knows what ran here: it begins anew
  static inline PerRun<Event<>> Resumed;  // it goes on for who was here alone, and comes back

  bool IsPageRunning(std::string_view pageId) const { return running_.contains(pageId); }  // as far as the room says
  bool IsInStep() const { return pagesReady_ && !catchingUp_; }                            // we do what the room does
  bool IsAnyScriptRunning() const { return !running_.empty(); }

  // On every device. One that knows only an older version of the page fetches it first.
  void BroadcastPlay(const std::string& pageId, int64_t pageVersion);
  void BroadcastStopPage(const std::string& pageId);
  void BroadcastStop();                    // all of them
  void Forget(const std::string& pageId);  // it was deleted
  void BroadcastMessage(const std::string& value);
  void BroadcastPageReload(const UnifiedPageDocument& page);  // to those who are here now
  void OnLocalPagesReady();                                   // the pages of the scene are here
  // Scripts hear that somebody has come, once they see the room: films and words that meet them would be over before.
  void Greet(int32_t actor, const std::string& page = {});  // by one page, else by all
  static inline PerRun<AnyOf<>> Covers;  // hides the room from the person here, as a loading screen does

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  RoomView& view() const { return node().Get<NetView>()->view(); }
  template <class... Args>
  void TellAll(const char* call, void (PhotonCobblenewSync::*here)(const Args&...), const Args&... args);
  void NoteWhileAway(const std::string& pageId, bool runs);
  void TellWhatWasMissed();
  void Begin();
  Routine TryAutoStart(bool arrived);
  bool ShouldAutoStart() const;
  Task<> Start(std::string pageId, int64_t pageVersion, bool joining);

  // ---- in step with the room
  Routine CatchUp();
  RoomPlayer* WhoKnows() const;
  void InStep(bool told);
  void Lead();
  void LeaveForReturn();
  bool TakeWhatWasLeft();
  Routine Answer(int32_t actor);
  static bool IsCovered();
  void SayIfCovered();
  Routine GreetOnceSeen(int32_t actor, std::string page);
  bool WasAsked(const SentBy& by) const;
  void OnMaster(RoomPlayer*);
  void OnJoined();
  void OnDropped(Cause);
  void OnAway(RoomPlayer& player);
  void OnLeft(RoomPlayer& player);

  void StartHere(const std::string& pageId, int32_t version, int32_t pageVersion);
  void StopHere(const std::string& pageId);
  void StopAllHere();
  void RaiseHere(const std::string& value);
  void RPC_StartScript(const std::string& pageId, int32_t version, int32_t pageVersion, const SentBy& by);
  void RPC_StopPage(const std::string& pageId, const SentBy& by);
  void RPC_StopAll(const SentBy& by);
  void RPC_RaiseMessage(const std::string& value, const SentBy& by);
  void RPC_RequestLateJoinSupplement(int32_t requester, const SentBy& by);
  void RPC_VersionManifestResponse(const std::string& json, const SentBy& by);
  void RPC_ApplySceneScope(const std::string& json, const SentBy& by);
  void RPC_ApplyUnsavedPage(const Bytes& packed, const SentBy& by);
  void RPC_LateJoinComplete(const SentBy& by);
  static bool MayChange(const std::string& pageId, const SentBy& by);
  void RPC_PageCrud(const std::string& json, const SentBy& by);
  void RPC_ApplyPageReload(const std::string& pageId, const std::string& payload, const SentBy& by);
  void RPC_ApplyPageReloadCompressed(const std::string& pageId, const Bytes& packed, const SentBy& by);

  int32_t scriptVersion_ = 0;  // counts the starts
  using RunningPages = std::map<std::string, int32_t, std::less<>>;
  std::map<std::string, bool> untold_;          // pages started or stopped here while the line was down
  RunningPages running_;                        // in the room, as far as it has said: with the start's number
  std::optional<RunningPages> left_;            // as the room keeps it for who is here alone
  std::set<std::string, std::less<>> named_;    // by who tells us what runs
  std::set<std::string, std::less<>> changed_;  // started or stopped by others while we ask what runs
  bool allChanged_ = false, hearsAnswer_ = false;
  std::set<int32_t> arrived_;                            // players who were here before their line dropped
  std::map<std::string, Ref<RunningRoutine>> greeting_;  // of several greetings by the same page the last one counts
  std::set<int32_t> answering_;                          // players who asked what runs
  Ref<RunningRoutine> asking_;                           // what runs in the room
  bool pagesReady_ = false, catchingUp_ = false, autoStarted_ = false, sawRoomState_ = false, saidCovered_ = false;
};
