/*
 * Fetches files into the cache, in batches. Run and RunOwn drop links that are already here, ask
 * for permission where wanted, and let Begin start slots that take links from one shared list. A
 * slot tries each link through Attempt; Save writes the file while the slot goes on. The run
 * itself only watches the batch once a frame, and FinishRun then starts waiting requests. A batch
 * remembers two counters: a changed cancelSerial ends it, a changed resets_ keeps it away from the
 * shared counts.
 */
#include <numeric>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/Online.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/DownloadQuestions.h"
#include "app/files/downloads/QueltDownloadLedger.h"
#include "app/files/downloads/QueltDownloadNotice.h"
#include "app/interface/cover/QueltLoadTrace.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

// The downloads of the cache: runs, each with a few requests side by side.

using namespace Quelt::UI;

struct CacheSystem::FileBatch {
  std::vector<std::string> Urls;
  // The first link that no slot has taken yet.
  size_t Next = 0;
  // Running counts slots and saves alike, so a batch isn't over while a file is still being
  // written. Serial and Reset hold the cache's counters as they were at the beginning.
  int Running = 0, Serial = 0, Reset = 0;
  bool Failed = false, Cancelled = false, Incomplete = false;  // the last: the server failed to give some
  std::string Error;
  int64_t InFlight[ParallelFiles] = {};
  int64_t Saving = 0, Landed = 0, Expected = 0;
  // The sum starts with what is being written, so progress doesn't fall back between the last byte
  // received and the finished file.
  int64_t Flying() const { return std::accumulate(std::begin(InFlight), std::end(InFlight), Saving); }
};

std::vector<std::string> CacheSystem::Missing(const std::vector<std::string>& links) {
  ApiConnection* backend = ApiConnection::Instance.Get();
  std::vector<std::string> missing;
  for (const std::string& link : links) {
    // The bare address of the object store is no file, so it is left out like an empty link.
    if (link.empty() || (backend && link == backend->ObjectsDomain)) continue;
    // Keeps the first of equal links: a, b, a becomes a, b. Otherwise a file would count twice.
    if (std::find(missing.begin(), missing.end(), link) == missing.end() && !doesModelExist(link))
      missing.push_back(link);
  }
  return missing;
}

// ---- runs

void CacheSystem::DownloadObject(Request wanted) { Run(std::move(wanted)).Forget(); }
void CacheSystem::DownloadWithoutQueue(OwnRequest wanted) { RunOwn(std::move(wanted)).Forget(); }

CacheSystem::Batch CacheSystem::Begin(std::vector<std::string> links) {
  isDownloading = true;
  currentFileReached = 1;
  ++activeDownloads;
  // Shared, because slots and saves can outlast the run: a failed batch ends it at once.
  auto batch = std::make_shared<FileBatch>();
  batch->Urls = std::move(links);
  batch->Serial = cancelSerial;
  batch->Reset = resets_;
  for (size_t slot = 0; slot < std::min(ParallelFiles, batch->Urls.size()); ++slot) Slot(batch, slot).Forget();
  return batch;
}

bool CacheSystem::Ended(FileBatch& batch) const {
  // A cancel counts as a failure too, which keeps the slots from taking further links.
  if (batch.Serial != cancelSerial) batch.Cancelled = batch.Failed = true;
  return batch.Running == 0 || batch.Failed;
}

Task<> CacheSystem::Run(Request wanted) {
  // A request from the queue comes through here again, so files that landed while it waited drop
  // out.
  wanted.links = Missing(wanted.links);
  // All places are taken, so the request waits in the queue. It will then start without a
  // question, and needs a handler for failures in case its caller gave none.
  if (activeDownloads >= ParallelObjects) {
    wanted.showAcceptanceUi = false;
    wanted.onCheckProgress = nullptr;
    if (!wanted.callbackfail) wanted.callbackfail = &CacheSystem::OnFailedToDownloadObject;
    myQueue.push_back(std::move(wanted));
    QueltLoadTrace::Add("cache.queued", 0);
    co_return;
  }
  const DownloadAudience audience{wanted.callback, wanted.callbackfail};
  const double traced = Clock::SinceStart();
  Lacking lacking;
  if (wanted.showAcceptanceUi || !BundleLoader::CanReportCachedContent())
    lacking = co_await MeasureBundles(wanted.addressables);
  if (wanted.showAcceptanceUi) {
    const int64_t files = co_await Measure(wanted.links, wanted.onCheckProgress);
    if (audience.Gone()) co_return;  // the totals are somebody else's by now
    // A negative size adds nothing to the total.
    addressablesTotalBytes = std::max<int64_t>(lacking.bytes, 0);
    TotalBytesToDownload = files + addressablesTotalBytes;
    BytesDownloaded = completedFileBytes = 0;
    if (!co_await questions->Permission(TotalBytesToDownload, "", audience)) {
      wanted.callbackfail(DeniedReason);
      co_return;
    }
  }

  struct Bundles {
    float share = 0;
    bool done;
    std::string error;
  };
  BundleLoader* loader = BundleLoader::Instance.Get();
  // Only a size of exactly 0 spares the loader its work; a negative one still starts it.
  const bool needsBundles = loader && !wanted.addressables.empty() && lacking.bytes != 0;
  // Shared with the loader's callbacks, which may come after this run has ended. With no bundles
  // to bring it is done from the beginning, and the loop below waits for the files alone.
  auto bundles = std::make_shared<Bundles>(Bundles{0, !needsBundles, ""});
  downloadingElementsCount += static_cast<int>(wanted.links.size());
  Batch batch = Begin(wanted.links);
  if (needsBundles) {
    // Tickets still on their way stay in the list, where CancelEntryDownloads finds them.
    std::erase_if(entryDownloads, [](const auto& ticket) { return ticket->Finished; });
    entryDownloads.push_back(loader->Download(
        wanted.addressables, [bundles](int64_t, float percent) { bundles->share = Clamp01(percent / 100); },
        [bundles] { bundles->done = true; },
        [bundles](const std::string& reason) {
          // An empty error means success further down, so a stall, which comes without a reason,
          // needs words here.
          bundles->error = reason.empty() ? BundleLoader::DescribeFailure("") : reason;
          bundles->done = true;
        }));
  }
  const int64_t before = completedFileBytes;
  const double began = Clock::RealTime();
  auto count = [&] {
    int64_t here = batch->Flying() + completedFileBytes;
    // The bundles report only a share: 30 MB of files and half of 40 MB of bundles make 50 MB.
    int64_t all = here + static_cast<int64_t>(bundles->share * static_cast<float>(addressablesTotalBytes));
    BytesDownloaded = std::max(BytesDownloaded, all);  // a file that has to begin again doesn't take people back
    return here;
  };
  // Ended comes first because it also notices a cancel. After a failure nobody waits for the
  // bundles; otherwise both parts must be done.
  while (!(Ended(*batch) && (batch->Failed || bundles->done))) {
    const int64_t here = count();
    // No speed is told in the first quarter of a second: the time is too short for a steady
    // number, and at the beginning it would be a division by zero.
    double seconds = Clock::RealTime() - began;
    wanted.progress(GlobalProgress(),
                    seconds > 0.25 ? PerSecond(static_cast<float>(static_cast<double>(here - before) / seconds)) : "");
    wanted.bytes(batch->Flying() + batch->Landed, batch->Expected);
    co_await NextFrame();
    if (audience.Gone()) batch->Failed = true;  // what is on its way still lands
  }
  // After a reset the shared counts belong to other runs.
  if (batch->Reset == resets_) count();
  QueltLoadTrace::Add("cache.downloadObject", (Clock::SinceStart() - traced) * 1000);
  QueltLoadTrace::Add("cache.filesFetched." + std::to_string(wanted.links.size()), 0);
  // Frees the place before the callbacks run, so that they find the counts up to date.
  FinishRun(*batch);
  if (audience.Gone()) co_return;
  const std::string& problem = batch->Failed ? batch->Error : bundles->error;
  // Must be asked first: a cancelled batch has no error text of its own and would pass for a
  // success below.
  if (batch->Cancelled) {
    wanted.callbackfail(CancelledReason);
  } else if (!problem.empty()) {
    if (!(*entering)()) QueltDownloadNotice::Failed(problem);
    wanted.callbackfail(problem);
  } else {
    QueltDownloadLedger::Remember(lacking.manifest);
    if (batch->Incomplete && (*entering)()) QueltToasts::ShowKey("download.incomplete", ToastKind::Warning, 10);
    wanted.callback();
  }
}

Task<> CacheSystem::RunOwn(OwnRequest wanted) {
  const DownloadAudience audience{wanted.callback, wanted.onFail};
  std::vector<std::string> links = Missing(wanted.links);
  int64_t expected = -1;
  if (wanted.showAcceptanceUi) {
    if (!asked_.insert(wanted.links).second) co_return;  // a second press asks nothing more
    // Without a question this stays at -1, and the progress below is told in files instead of
    // bytes.
    expected = co_await Measure(links, {});
    const bool allowed = co_await questions->Permission(expected, wanted.subject, audience);
    asked_.erase(wanted.links);
    if (!allowed) {
      wanted.onFail(QueltLoc::Get("download.declined"));
      co_return;
    }
  }
  const int count = downloadingElementsCount = static_cast<int>(links.size());
  const int64_t before = completedFileBytes;
  Batch batch = Begin(std::move(links));
  while (!Ended(*batch)) {
    if (expected < 0) {
      // currentFileReached begins at 1. At 3 of 4 files, two are done: that is 50 percent, shown
      // as file 3 of 4. The smaller value keeps the last step from saying 5 of 4.
      int reached = std::clamp(currentFileReached - 1, 0, count);
      double percent = count ? reached * 100.0 / count : 100;
      wanted.onProgress(QueltLoc::Get("download.progress", {std::min(reached + 1, count), count, percent}));
    } else {
      // Other runs add to the same sum, so what was there before this one is taken off.
      int64_t bytes = batch->Flying() + completedFileBytes - before;
      double share =
          expected > 0 ? std::clamp(static_cast<double>(bytes) / static_cast<double>(expected), 0.0, 1.0) : 0;
      wanted.onProgress(QueltLoc::Get("download.progressBytes", {Numbers::Format(share * 100, "0"),
                                                                 ReadableBytes(bytes), ReadableBytes(expected)}));
    }
    co_await NextFrame();
    if (audience.Gone()) batch->Failed = true;
  }
  if (batch->Reset == resets_) {
    currentFileReached = 1;
    downloadingElementsCount = 0;
  }
  FinishRun(*batch);
  if (audience.Gone()) co_return;
  if (batch->Cancelled) {
    wanted.onFail(CancelledReason);
  } else if (batch->Failed) {
    QueltDownloadNotice::Failed(batch->Error);
    wanted.onFail(batch->Error);
  } else {
    wanted.callback();
  }
}

void CacheSystem::FinishRun(const FileBatch& batch) {
  if (batch.Reset == resets_) --activeDownloads;  // others are no longer counted
  isDownloading = activeDownloads > 0;
  // A request started below may end at once and come back here. That inner call returns, and the
  // loop that is already running takes the next one.
  if (std::exchange(draining, true)) return;
  while (activeDownloads < ParallelObjects && !myQueue.empty()) {
    Request next = std::move(myQueue.front());
    myQueue.pop_front();
    Run(std::move(next)).Forget();
  }
  draining = false;
}

// ---- files

Task<> CacheSystem::Slot(Batch batch, size_t slot) {
  // Counted before the first wait, so that the batch doesn't look ended while it begins.
  ++batch->Running;
  while (!batch->Failed && batch->Next < batch->Urls.size()) {
    // Nothing waits between the check and the step forward, so no two slots take the same link.
    const std::string link = batch->Urls[batch->Next++];
    // Somebody else may be fetching it.
    while (isAlreadyDownloading(link) && !batch->Failed && batch->Serial == cancelSerial) co_await NextFrame();
    if (batch->Failed || batch->Serial != cancelSerial) break;
    // Whoever else was fetching it has brought it, so it only has to be counted.
    if (doesModelExist(link)) {
      Reach(*batch);
      continue;
    }
    Outcome outcome = Outcome::Refused;
    for (int number = 0; number <= RetriesPerFile && !batch->Failed; ++number) {
      // Waits 0.4 seconds before the second attempt and 0.8 before the third.
      if (number) co_await RealSeconds(0.4f * static_cast<float>(number));
      if (batch->Serial != cancelSerial) break;
      outcome = co_await Attempt(batch, slot, link, number);
      // These two are final; a refusal or a missing connection is tried again.
      if (outcome == Outcome::Landed || outcome == Outcome::LeftOut) break;
    }
    if (batch->Serial != cancelSerial) break;
    // Save counts a landed file itself, so counting it here too would move progress by two.
    if (outcome == Outcome::Landed || batch->Failed) continue;
    // Only a missing connection fails the whole batch. A file that the server refuses is left out,
    // and the others go on.
    if (outcome == Outcome::Unreachable) {
      batch->Failed = true;
      batch->Error = "Failed to load file " + Link::LastPart(link);
      break;
    }
    Log::Warning("[CacheSystem] Left out " + Link::LastPart(link) + "; the room opens without it.");
    Reach(*batch);
  }
  batch->InFlight[slot] = 0;
  --batch->Running;
}

Task<CacheSystem::Outcome> CacheSystem::Attempt(Batch batch, size_t slot, std::string link, int number) {
  auto request = Make<WebRequest>("GET", Link::Normal(link));
  // Listed under its link, where progressOf reads it and CancelEntryDownloads can abort it.
  downloadsList[link] = request;
  Task<> answer = request->Send(Online::Way());
  int64_t declared = 0, heard = 0;
  double quietSince = Clock::RealTime();
  while (!answer.Done() && batch->Serial == cancelSerial) {
    int64_t received = batch->InFlight[slot] = static_cast<int64_t>(request->Received());
    // Stays 0 until the size is known and is then added once, not again each frame.
    if (!declared) batch->Expected += declared = static_cast<int64_t>(request->Expected());
    if (received != heard) {
      heard = received;
      quietSince = Clock::RealTime();
    }
    if (Clock::RealTime() - quietSince > QuietSeconds) {
      Log::Warning("[CacheSystem] " + link + ": nothing arrived for " + Numbers::Format(QuietSeconds, "0") +
                   " s; giving up on this attempt.");
      // Set anew, so that the abort isn't repeated each frame until the request has ended.
      quietSince = Clock::RealTime();
      request->Abort();
    }
    co_await NextFrame();
  }
  batch->InFlight[slot] = 0;
  // The outcome doesn't matter here, since the slot looks at the cancel before it looks at the
  // outcome.
  if (batch->Serial != cancelSerial) {
    Release(link, request);
    co_return Outcome::Refused;
  }
  using Result = WebRequest::Result;
  // Nobody asked for a part: who sends one has no whole file at the moment.
  const bool whole = request->status < 204 || request->status > 206;
  // A 200 counts as whole. A 204 or 206 doesn't, even though the transfer itself went well.
  if (request->result == Result::Success && whole) {
    // A good status isn't enough: the type and the first bytes must fit the link too, or something
    // else would be cached under its name.
    std::string wrong = NotTheFile(link, request->Answer("content-type"), Head(request->body));
    if (wrong.empty()) {
      // The link stays listed until Save has written the file, so nobody takes it for free in
      // between.
      Save(batch, link, request, declared).Forget();  // meanwhile the next one can come
      co_return Outcome::Landed;
    }
    Log::Warning("[CacheSystem] " + link + ": the server sent " + wrong + " instead of the file; not cached.");
    Release(link, request);
    // Taken back, so that the expected sum only covers files that can still land.
    batch->Expected -= declared;
    batch->Incomplete = true;
    co_return Outcome::LeftOut;
  }
  Release(link, request);
  batch->Expected -= declared;
  if (request->result == Result::ProcessingError) {  // no link of the web, or too large: it stays so
    Log::Warning("[CacheSystem] " + link + " is not fetched: " + request->error);
    co_return Outcome::LeftOut;
  }
  const bool unreachable = request->result == Result::ConnectionError;
  // Judged at the last attempt only, since an earlier failure may still be made good.
  if (number == RetriesPerFile && (request->status >= 500 || !whole))
    batch->Incomplete = true;  // others are gone for good
  Log::Warning("[CacheSystem] " + link + " failed (attempt " + std::to_string(number + 1) + " of " +
               std::to_string(RetriesPerFile + 1) + "): " + (unreachable ? "ConnectionError " : "ProtocolError ") +
               std::to_string(request->status) + " " + request->error);
  co_return unreachable ? Outcome::Unreachable : Outcome::Refused;
}

Task<> CacheSystem::Save(Batch batch, std::string link, Own<WebRequest> request, int64_t declared) {
  // Save counts as running from its beginning, so the batch can't end between the slot's last link
  // and the finished file.
  ++batch->Running;
  const std::string name = CacheName(link);
  // Taken now, because the body is moved away into the writing below.
  const int64_t size = static_cast<int64_t>(request->body.size());
  batch->Saving += size;
  const std::string problem = co_await WriteOut((*index_)->folder() + name, std::move(request->body));
  // Nothing waits from here until the bytes are counted as landed, so they aren't missing from the
  // progress in any frame.
  batch->Saving -= size;
  if (problem.empty()) {
    // Entered only after the writing has succeeded, so a failed one leaves no entry behind.
    SaveIntoJson(link, name);
    // The shared sum may belong to other runs after a reset; Landed is the batch's own and always
    // grows.
    if (batch->Reset == resets_) completedFileBytes += size;
    batch->Landed += size;
  } else {
    Log::Warning("[CacheSystem] " + link + ": could not be saved (" + problem + "); left out.");
    batch->Incomplete = true;
    batch->Expected -= declared;
  }
  // A file that couldn't be saved counts as reached too, or progress by files would stop short.
  Reach(*batch);
  Release(link, request);
  --batch->Running;
}

void CacheSystem::Reach(const FileBatch& batch) {
  if (batch.Reset == resets_) ++currentFileReached;
}

// After a cancel somebody else may be fetching it.
void CacheSystem::Release(const std::string& link, const Own<WebRequest>& request) {
  auto own = downloadsList.find(link);
  if (own != downloadsList.end() && own->second == request) downloadsList.erase(own);
}

// ---- all together

void CacheSystem::CancelEntryDownloads() {
  // Raised before anything is aborted, so that attempts ending through the abort see the cancel
  // and aren't repeated.
  ++cancelSerial;
  // Both lists are emptied before the loops, so nothing that a cancel or an abort sets off can
  // change them underneath.
  for (const Own<DownloadTicket>& ticket : std::exchange(entryDownloads, {})) ticket->Cancel();
  for (auto& [link, request] : std::exchange(downloadsList, {})) request->Abort();
}

void CacheSystem::resetDownloader() {
  // Stops no transfer. Batches under way go on, but no longer match the number and leave the new
  // counts alone.
  ++resets_;
  isDownloading = draining = false;
  currentFileReached = 1;
  downloadingElementsCount = 0;
  activeDownloads = 0;
  completedFileBytes = TotalBytesToDownload = BytesDownloaded = addressablesTotalBytes = 0;
  myQueue.clear();
}

float CacheSystem::progressOf(const std::string& link) const {
  auto found = downloadsList.find(link);
  // -1 means that the link isn't on its way; 0 also stands for a size that isn't known yet.
  if (found == downloadsList.end()) return -1;
  uint64_t all = found->second->Expected();
  return all ? Clamp01(static_cast<float>(static_cast<double>(found->second->Received()) / static_cast<double>(all)))
             : 0;
}

float CacheSystem::GlobalProgress() const {
  // Bytes are used when a total is known, files otherwise: with the third of 4 files reached, two
  // are done, which gives 0.5.
  if (TotalBytesToDownload >= 1) {
    return Clamp01(
        static_cast<float>(static_cast<double>(BytesDownloaded) / static_cast<double>(TotalBytesToDownload)));
  }
  if (downloadingElementsCount < 1) return 0;
  return Clamp01(static_cast<float>(currentFileReached - 1) / static_cast<float>(downloadingElementsCount));
}

void CacheSystem::OnFailedToDownloadObject(const std::string& reason) {
  // A cancel ends here, with no message and no way home. A refusal by the user does lead home, but
  // is logged as information, not as an error.
  if (reason == CancelledReason) return;
  if (reason == DeniedReason)
    Log::Info("[Download] " + reason);
  else
    Log::Error("[Download] " + reason);
  AlertSaver::setAlertForMainMenu(true, QueltLoc::Get("world.error.download"));
  (*goHome)();
}
