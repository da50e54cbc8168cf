#pragma once
#include <functional>
#include <set>

#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/bundles/Contents.h"
#include "engine/scene/Scene.h"

struct DownloadPlan;

// A download of content, or the fetch of a scene, on its way.
class DownloadTicket final : public Object {
 public:
  bool Cancelled = false, Finished = false;
  int Aborted = 0;  // requests that a cancel stopped
  void Cancel();    // nobody is called back after it

 private:
  friend class BundleLoader;
  void Abort();
  Own<ContentDownload> download_;
};

// Opens scenes by key, and brings content by key onto this device: one scene at a time, under the loading cover.
//
//   BundleLoader::Instance->LoadScene("HomeScene", {this, &Portal::OnHome});
class BundleLoader final : public Component {
 public:
  using Failed = Action<const std::string&>;  // with the reason in a few words
  static inline Only<BundleLoader> Instance;

  static constexpr float StallSeconds = 20;  // without a single byte
  static constexpr int DownloadRetries = 2;
  static inline PerRun<std::set<std::string, std::less<>>> KeptScenes;  // that no other scene replaces
  static inline PerRun<std::vector<std::string>> Lobbies{std::vector<std::string>{"HomeScene", "LoginScene"}};
  // Decides when a scene that is ready takes over: it gets what makes it do so.
  using Activate = std::function<Task<>()>;
  static inline PerRun<std::function<void(Activate)>> SceneActivationGate;
  // Told when a scene load begins, and when the scene runs or has failed: rooms hold their messages in between.
  static inline PerRun<Event<>> SceneBegins, SceneEnds;

  bool IsLoading = false, Switching = false;
  bool logDownloadBreakdown = false;  // writes into the log how large each bundle is
  Ref<Scene> LastLoadedScene;

  // Fails while another scene loads.
  void LoadScene(std::string key, Action<> loaded = {}, SceneMode mode = SceneMode::Alone, Failed failed = {});
  bool AbortSceneFetch();

  // Tells the bytes in all and the percent that are here. Tries again by itself before it fails.
  Own<DownloadTicket> Download(std::vector<std::string> keys, Action<int64_t, float> progress, Action<> complete,
                               Failed failed = {});
  // The bytes that this device still lacks for all the keys together.
  void DownloadSize(std::vector<std::string> keys, Action<int64_t> size, Failed failed = {});
  // Always, unless a catalogue can't tell what is on this device. Its plan then says what keys need in all.
  static bool CanReportCachedContent() { return Contents::KnowWhatIsHere(); }
  void GetDownloadPlan(std::vector<std::string> keys, Action<const DownloadPlan&> ready, Failed failed = {});

  bool ReplacedEverything(const Scene& scene, SceneMode mode) const;
  static bool SweepsOnArrival(std::string_view key);
  static std::string DescribeFailure(std::string_view reason);

  void OnCreate() override;

 private:
  struct Wish {
    std::string key;
    Action<> loaded;
    SceneMode mode;
    Failed failed;
  };
  Routine Open(Wish order);
  Routine Fetch(std::string key);
  Routine Bring(Own<DownloadTicket> ticket, std::vector<std::string> keys, Action<int64_t, float> progress,
                Action<> complete, Failed failed);
  Routine Measure(std::vector<std::string> keys, Action<int64_t> size, Failed failed);
  Routine Plan(std::vector<std::string> keys, Action<const DownloadPlan&> ready, Failed failed);
  std::optional<int64_t> SizeOf(const std::vector<std::string>& keys, const Failed& failed) const;
  Routine Settle(std::string key, bool sweep);
  Task<> TakeOver(Ref<SceneLoading> loading);
  void Fail(const Wish& order, const std::string& reason);
  void OnLowMemory();

  std::string fetchProblem_;
  Own<DownloadTicket> sceneFetch_;
  Ref<Scene> lastSwitchedTo_;
  static inline PerRun<bool> memoryLow_{false};
  bool sweepAfterRoom_ = false;
};
