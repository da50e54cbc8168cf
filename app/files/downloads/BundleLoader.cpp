/*
 * Opens scenes one at a time and brings content onto the device. LoadScene claims IsLoading and
 * runs Open, which fetches what is missing, loads the scene, lets TakeOver switch to it and ends
 * with Settle. Failures on that way go through Fail, so IsLoading is cleared and SceneEnds is told
 * in either case. Fetch leaves its outcome in fetchProblem_, which Open reads after waiting for
 * it. Download runs apart from all this: Bring leads a ticket through its attempts, with a
 * StallWatch for each.
 */
#include "app/files/downloads/BundleLoader.h"

#include <malloc.h>

#include <fstream>

#include "app/files/downloads/DownloadPlan.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltEntryClock.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/bundles/Resources.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/Web.h"

namespace {

constexpr std::string_view Tag = "[BundleLoader] ", FirstScene = "StartScene";
constexpr float LongestWithoutNetwork = 20;  // seconds

void Say(void (*how)(std::string_view), const std::string& line) { how(std::string(Tag) + line); }

bool IsLobby(std::string_view name) {
  return std::find(BundleLoader::Lobbies->begin(), BundleLoader::Lobbies->end(), name) != BundleLoader::Lobbies->end();
}

void ReportMemory(const std::string& key) {
  size_t reserved = 0, resident = 0;  // in pages
  std::ifstream("/proc/self/statm") >> reserved >> resident;
  auto megabytes = [](size_t bytes) { return std::to_string(bytes >> 20) + " MB "; };
  const std::vector<std::string> held = Contents::Held();
  // With 4096 bytes a page, 25600 pages come out as 100 MB.
  Log::Info("[Memory] " + key + ": " + megabytes(reserved * 4096) + "reserved, " + megabytes(resident * 4096) +
            "in use, " + megabytes(mallinfo2().uordblks) + "managed; " + std::to_string(held.size()) +
            " held: " + Text::Join(held, ", "));
}

// Notices when a download stands still.
struct StallWatch {
  // No count of bytes equals -1, so the first call sets the time and can't report a stall.
  int64_t bytes = -1;
  double since = 0;
  bool Stalls(int64_t now) {
    if (now != bytes) {
      bytes = now;
      since = Clock::RealTime();
    }
    return Clock::RealTime() - since > BundleLoader::StallSeconds;
  }
};

}  // namespace

void DownloadTicket::Abort() {
  // Leaves Cancelled alone, so that Bring can stop a stalled transfer and still try again.
  if (download_ && !download_->Done()) download_->Stop();
}

void DownloadTicket::Cancel() {
  // The exchange comes first: a ticket that is already finished is marked as cancelled too, but
  // nothing else happens to it.
  if (std::exchange(Cancelled, true) || Finished) return;
  // Must be read before Abort, which may end the download. It is 1 for a transfer under way and 0
  // otherwise.
  Aborted = download_ && !download_->Done();  // bundles come one after the other
  Say(Log::Info, "Download cancelled; stopping " + std::to_string(Aborted) + " bundle request(s).");
  Abort();
}

void BundleLoader::OnCreate() {
  if (Instance.Get()) return;
  Instance = this;
  Scenes::Keep(node());
  Application::Now().lowMemory.Listen(this, &BundleLoader::OnLowMemory);
}

// Only takes note. The sweep follows when the next scene has arrived alone, through
// SweepsOnArrival.
void BundleLoader::OnLowMemory() { memoryLow_ = true; }

// ---- scenes

void BundleLoader::LoadScene(std::string key, Action<> loaded, SceneMode mode, Failed failed) {
  // Turned away before any state or event is touched, since those belong to the load under way.
  if (IsLoading) {
    Say(Log::Warning, "'" + key + "' was asked for while another scene is loading; ignored.");
    return failed("Another scene is loading.");
  }
  IsLoading = true;
  if (auto* cover = PersistentLoadingCamera::Instance.Get()) cover->PrepareForSceneTransition();
  if (key == "HomeScene") Quelt::UI::QueltLoadingCover::SayLeaving();
  (*SceneBegins)();
  // The wish takes the key and the callbacks with it, so nothing below may use them.
  Run(Open({std::move(key), std::move(loaded), mode, std::move(failed)}));
}

Routine BundleLoader::Open(Wish wish) {
  const std::string key = wish.key;
  co_await Fetch(key);
  if (!fetchProblem_.empty()) {
    Fail(wish, fetchProblem_);
    co_return;
  }
  Ref<SceneLoading> loading = Scenes::Load(key, wish.mode);
  if (!loading) {
    Fail(wish, "There is no scene of that name.");
    co_return;
  }
  Own<SceneLoading> kept(loading.Get());
  // The load must wait for TakeOver before it switches, which is why the loop below is content
  // with 0.9 and doesn't wait for 1.
  kept->mayTakeOver = false;
  kept->staying.assign(KeptScenes->begin(), KeptScenes->end());
  while (kept->progress < 0.9f) co_await NextFrame();
  QueltEntryClock::Mark("scene " + key + " fetched and loaded");

  if (*SceneActivationGate) {
    // The gate may keep the function for later, so the function holds the loader itself.
    Own<BundleLoader> self(this);
    SceneActivationGate.Get()([self, loading] { return self->TakeOver(loading); });
    // The gate has to call what it got sooner or later: until then Open waits here, IsLoading
    // stays true and other scenes are turned away.
    co_await kept->task();
  } else {
    // Must be looked at before the switch, while the scenes that are about to go are still in the
    // list.
    if (wish.mode == SceneMode::Alone && !IsLobby(key)) {
      for (const Scene* scene : Scenes::All()) {
        if (!IsLobby(scene->name) && !scene->name.empty() && scene->name != FirstScene &&
            !KeptScenes->contains(scene->name)) {
          // This is the way from one room to another. Neither is a lobby, so SweepsOnArrival alone
          // would sweep only when memory is low.
          sweepAfterRoom_ = true;
        }
      }
    }
    co_await TakeOver(loading);
  }
  QueltEntryClock::Mark("scene " + key + " running");
  LastLoadedScene = Scenes::Named(key);
  if (wish.mode == SceneMode::Alone) lastSwitchedTo_ = LastLoadedScene;
  // Cleared before the listeners and the callback run, so that they can ask for the next scene at
  // once.
  IsLoading = false;
  (*SceneEnds)();
  wish.loaded();
  bool sweep = wish.mode == SceneMode::Alone && (SweepsOnArrival(key) || sweepAfterRoom_);
  sweepAfterRoom_ = false;
  co_await Settle(key, sweep);
}

Task<> BundleLoader::TakeOver(Ref<SceneLoading> loading) {
  if (!loading) co_return;
  // Stays true after the switch until Settle clears it. A scene that is added to others doesn't
  // set it.
  Switching = loading->mode == SceneMode::Alone;
  loading->mayTakeOver = true;
  co_await loading->task();
}

// When the scenes before have left memory.
Routine BundleLoader::Settle(std::string key, bool sweep) {
  co_await NextFrame();
  if (sweep) {
    // The sweep answers the warning; left standing, it would bring another sweep with the next
    // scene.
    memoryLow_ = false;
    Resources::Sweep();
    QueltEntryClock::Mark("previous scene unloaded and memory swept");
  }
  ReportMemory(key);
  Switching = false;
}

// Brings what the scene still lacks on this device.
Routine BundleLoader::Fetch(std::string key) {
  // Open takes anything in here for a failure, so the problem of an earlier load must go first.
  fetchProblem_.clear();
  const std::optional<int64_t> bytes =
      SizeOf({key}, {this, [this](const std::string& reason) { fetchProblem_ = reason; }});
  // Without a size the reason is already noted. With 0 bytes nothing is lacking, and the empty
  // problem lets Open go on.
  if (!bytes || *bytes <= 0) co_return;
  sceneFetch_ = Make<DownloadTicket>();
  sceneFetch_->download_ = Contents::Download({key});
  StallWatch watch;
  while (!sceneFetch_->download_->Done()) {
    // After a cancel the watch rests, but the loop still waits until the download has really
    // ended.
    if (!sceneFetch_->Cancelled && watch.Stalls(sceneFetch_->download_->bytes)) {
      Say(Log::Warning,
          "'" + key + "' stopped arriving (nothing for " + Numbers::Plain(StallSeconds) + " s); giving the load up.");
      sceneFetch_->Cancel();
    }
    co_await NextFrame();
  }
  fetchProblem_ = sceneFetch_->download_->problem;
  sceneFetch_->Finished = true;
  sceneFetch_ = nullptr;
}

void BundleLoader::Fail(const Wish& wish, const std::string& reason) {
  Say(Log::Error, "Failed to load scene '" + wish.key + "': " + reason);
  IsLoading = false;
  (*SceneEnds)();
  auto* cover = PersistentLoadingCamera::Instance.Get();
  // Whoever gave a callback decides about the cover. Without one it is taken away here, or people
  // would stay behind it.
  if (wish.failed)
    wish.failed(DescribeFailure(reason));
  else if (cover)
    cover->DeactivateLoadingCamera();
}

bool BundleLoader::AbortSceneFetch() {
  // False means that no fetch was under way and nothing was stopped.
  if (!sceneFetch_ || sceneFetch_->Finished) return false;
  sceneFetch_->Cancel();
  return true;
}

bool BundleLoader::ReplacedEverything(const Scene& scene, SceneMode mode) const {
  // The scene last switched to counts as well, whatever mode is passed for it.
  return mode == SceneMode::Alone || lastSwitchedTo_ == &scene;
}

bool BundleLoader::SweepsOnArrival(std::string_view key) { return memoryLow_ || IsLobby(key); }

// ---- downloads

std::optional<int64_t> BundleLoader::SizeOf(const std::vector<std::string>& keys, const Failed& failed) const {
  try {
    const std::vector<Catalogue::Bundle> missing = Contents::Missing(keys);
    int64_t bytes = 0;
    for (const Catalogue::Bundle& bundle : missing) {
      bytes += bundle.bytes;
      if (logDownloadBreakdown)
        Say(Log::Info, "To download: " + bundle.name + ", " + std::to_string(bundle.bytes) + " bytes");
    }
    // 0 means that everything is here. The empty result below means that the size is unknown and
    // that `failed` has already been called.
    return bytes;
  } catch (const std::exception& problem) {
    const std::string reason = DescribeFailure(problem.what());
    Say(Log::Error, "Could not read the download size: " + reason);
    failed(reason);
    return {};
  }
}

void BundleLoader::DownloadSize(std::vector<std::string> keys, Action<int64_t> size, Failed failed) {
  Run(Measure(std::move(keys), std::move(size), std::move(failed)));
}

Routine BundleLoader::Measure(std::vector<std::string> keys, Action<int64_t> size, Failed failed) {
  // Waiting a frame lets the caller's own call return before it is called back.
  co_await NextFrame();
  if (std::optional<int64_t> bytes = SizeOf(keys, failed)) size(*bytes);
}

void BundleLoader::GetDownloadPlan(std::vector<std::string> keys, Action<const DownloadPlan&> ready, Failed failed) {
  Run(Plan(std::move(keys), std::move(ready), std::move(failed)));
}

Routine BundleLoader::Plan(std::vector<std::string> keys, Action<const DownloadPlan&> ready, Failed failed) {
  co_await NextFrame();
  std::string reason;
  DownloadPlan plan;
  try {
    plan = DownloadPlan(Contents::Needed(keys));
  } catch (const std::exception& problem) {
    reason = DescribeFailure(problem.what());
  }
  if (!reason.empty()) {
    Say(Log::Error, "Could not read the content catalog: " + reason);
    failed(reason);
    co_return;
  }
  Say(Log::Info, "Download plan " + plan.signature + ", " + std::to_string(plan.bytes) + " bytes:\n" + plan.manifest);
  // Called outside the try, so that an exception from the listener isn't reported as trouble with
  // the catalogue.
  ready(plan);
}

Own<DownloadTicket> BundleLoader::Download(std::vector<std::string> keys, Action<int64_t, float> progress,
                                           Action<> complete, Failed failed) {
  auto ticket = Make<DownloadTicket>();
  Run(Bring(ticket, std::move(keys), std::move(progress), std::move(complete), std::move(failed)));
  return ticket;
}

Routine BundleLoader::Bring(Own<DownloadTicket> ticket, std::vector<std::string> keys, Action<int64_t, float> progress,
                            Action<> complete, Failed failed) {
  struct End {
    DownloadTicket& ticket;
    // Covers the ways out that don't set it themselves: an unknown size and a cancel.
    ~End() { ticket.Finished = true; }
  } end{*ticket};
  co_await NextFrame();
  const std::optional<int64_t> size = SizeOf(keys, failed);
  if (!size) co_return;
  const int64_t total = *size;
  // Counts from 0, so with two retries there are three attempts. Only success, the last failure or
  // a cancel ends the loop.
  for (int attempt = 0; !ticket->Cancelled; ++attempt) {
    Own<ContentDownload> download = ticket->download_ = Contents::Download(keys);
    // A new attempt asks only for what is still missing, while the total stays that of the
    // beginning. If 100 were needed and 40 are left, 60 are here already, and 10 new bytes make 70
    // percent. A larger remainder counts as 0 before.
    const int64_t before = std::max<int64_t>(total - download->total, 0);
    StallWatch watch;
    bool stalled = false;
    while (!download->Done()) {
      int64_t bytes = before + download->bytes;
      if (!ticket->Cancelled) {
        // A total of 0 would divide by zero.
        float share =
            total > 0 ? Clamp01(static_cast<float>(static_cast<double>(bytes) / static_cast<double>(total))) : 0;
        progress(total, share * 100);
      }
      // Stops the transfer once; the loop then waits for its end, and the flag later tells a stall
      // from other failures.
      if (!stalled && watch.Stalls(bytes)) {
        stalled = true;
        Say(Log::Warning, "Download stalled (nothing for " + Numbers::Plain(StallSeconds) + " s); stopping it.");
        ticket->Abort();
      }
      co_await NextFrame();
    }
    // Comes before the look at the outcome, so a download that was complete when the cancel came
    // isn't announced either.
    if (ticket->Cancelled) break;
    if (download->problem.empty()) {
      Log::Info("Downloaded succesfully");
      // Set before the callback, which may look at the ticket; the End above would come too late
      // for that.
      ticket->Finished = true;
      complete();
      co_return;
    }
    // A stall is passed on with an empty reason, so listeners must not take an empty reason for
    // success.
    std::string reason = stalled ? "" : DescribeFailure(download->problem);
    if (attempt == DownloadRetries) {
      Say(Log::Error, "Download failed after " + std::to_string(attempt + 1) +
                          " attempt(s): " + (stalled ? "the connection stalled" : reason));
      ticket->Finished = true;
      failed(reason);
      co_return;
    }
    Say(Log::Warning, "Download " + (stalled ? std::string("stalled") : "failed (" + reason + ")") +
                          "; trying again (" + std::to_string(attempt + 1) + " of " + std::to_string(DownloadRetries) +
                          ").");
    double lost = Clock::RealTime();
    // Without a network another attempt would be wasted, so it waits for one, but no longer than
    // the limit; after that it tries all the same.
    while (!Web::HasNetwork() && Clock::RealTime() - lost < LongestWithoutNetwork && !ticket->Cancelled)
      co_await NextFrame();
    // Each pause is longer than the last: 2 seconds after the first attempt, 4 after the second.
    double next = Clock::RealTime() + 2 * (attempt + 1);
    while (Clock::RealTime() < next && !ticket->Cancelled) co_await NextFrame();
  }
  Say(Log::Info, "Cancelled download ended (" + std::to_string(ticket->Aborted) + " request(s) aborted).");
}

std::string BundleLoader::DescribeFailure(std::string_view reason) {
  if (reason.empty()) return "The connection to the content server was lost.";
  // Keeps the first line only. Without a line break, substr takes the whole text.
  std::string line(reason.substr(0, reason.find_first_of("\r\n")));
  return Text::Length(line) > 220 ? Text::Cut(line, 220) + "..." : line;
}
