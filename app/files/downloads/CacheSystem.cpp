/*
 * Finds, stores and drops the device's copies of linked files, and measures what is still to be
 * fetched. isFileExists looks a link up in the index, and Keep and KeepCopy write the file before
 * SaveIntoJson lists it, so a failed write adds no entry. Slow work runs in tasks that wait for a
 * worker, a request or the next frame. Content bundles take another path: their size is measured,
 * the person may be asked, and BundleLoader then downloads them.
 */
#include "app/files/downloads/CacheSystem.h"

#include "app/backend/client/Online.h"
#include "app/files/downloads/DownloadQuestions.h"
#include "app/files/downloads/QueltDownloadLedger.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/questions/QueltDownloadPrompt.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {
constexpr uint64_t LargestPage = 16384;  // error pages that pass for files are small

std::string Filled(std::string_view pattern, double value) { return Numbers::Fill(pattern, {value}); }
}  // namespace

void CacheSystem::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  *index_ = std::make_unique<CacheIndex>(Files::Data() + "/objects/");
  questions = node().Add<DownloadQuestions>();
  // The sum comes by reference, so this adds its share to what is already there. The total is read
  // when the event comes, and one below zero counts as nothing.
  QueltDownloadPrompt::planned->Listen(
      Action<int64_t&>(this, [this](int64_t& bytes) { bytes += std::max<int64_t>(0, TotalBytesToDownload); }));
}

void CacheSystem::AbandonQuestions() { questions->AbandonQuestions(); }

// ---- the files

std::string CacheSystem::isFileExists(const std::string& link) {
  if (link.empty()) return "";
  CacheIndex& index = **index_;
  std::string path = index.FileOf(link);
  // Only a found .glb is looked into, and once per link, because insert fails the second time. The
  // path is tested first, so a link that isn't here yet is not used up and its file is still
  // examined after the fetch.
  if (path.empty() || !checkedFiles.insert(link).second || Link::Extension(link) != ".glb") return path;
  if (Files::Size(path) > LargestPage) return path;
  std::optional<std::string> body = Files::Read(path);
  if (!body || HasGltfSignature(*body)) return path;
  Log::Warning("[CacheSystem] " + Link::LastPart(path) +
               " held an error page instead of the file; dropped from the cache.");
  index.Drop(link);
  return "";
}

bool CacheSystem::Keep(const std::string& link, std::string_view bytes) {
  if (link.empty() || bytes.empty()) return false;
  std::string name = CacheName(link);
  if (!Files::Write((*index_)->folder() + name, bytes)) {
    Log::Warning("[CacheSystem] could not keep " + link + ": " + Files::WhyNot());
    return false;
  }
  SaveIntoJson(link, name);
  return true;
}

Task<bool> CacheSystem::KeepCopy(std::string link, std::string path) {
  if (link.empty()) co_return false;
  const std::string name = CacheName(link), place = (*index_)->folder() + name;
  std::string problem =
      co_await Workers::Run([path, place]() -> std::string { return Files::Copy(path, place) ? "" : Files::WhyNot(); });
  if (problem.empty())
    SaveIntoJson(link, name);
  else
    Log::Warning("[CacheSystem] could not keep " + link + ": " + problem);
  co_return problem.empty();
}

void CacheSystem::Forget(const std::string& link) { (*index_)->Drop(link); }

// The first call for a link drops its copy. A second one leaves file and entry alone, so a file
// that is broken on the server isn't fetched over and over.
bool CacheSystem::DropDamaged(const std::string& link) {
  if (!damagedFiles.insert(link).second) return false;  // that is how the server has it
  Log::Warning("[CacheSystem] The copy of " + link + " on this device is unreadable; fetching it again.");
  Forget(link);
  return true;
}

std::string CacheSystem::NotTheFile(std::string_view link, std::string_view contentType, std::string_view head) {
  const std::string extension = Extension(link);
  const bool page = extension == ".html" || extension == ".htm";
  // A link to a page may well bring HTML. Only the start of the type is compared, since it can go
  // on, as in text/html; charset=utf-8.
  if (!page && Text::Lower(contentType).starts_with("text/html")) return "an HTML page";
  if (extension == ".glb" && !HasGltfSignature(head)) return "something that is not a glTF binary";
  return "";
}

Task<std::string> CacheSystem::WriteOut(std::string path, std::string body) {
  return Workers::Run(
      [path = std::move(path), body = std::move(body)] { return Files::Write(path, body) ? "" : Files::WhyNot(); });
}

// Downloads have a folder of their own, so that no link can name one of the program's files.
Task<> CacheSystem::DownloadFile(std::string link) {
  auto request = Make<WebRequest>("GET", Link::Normal(link));
  co_await request->Send(Online::Way());
  const std::string name = Link::LastPart(link), path = Files::Data() + "/downloads/" + name;
  std::string problem = request->error;
  // Each step runs only while problem is empty, so the first reason is the one logged. These three
  // names would stand for a folder, not a file.
  if (problem.empty() && (name.empty() || name == "." || name == "..")) problem = "the link names no file";
  if (problem.empty()) problem = co_await WriteOut(path, std::move(request->body));
  if (problem.empty())
    Log::Info("File downloaded and saved to: " + path);
  else
    Log::Error("Error downloading file: " + problem);
}

std::string CacheSystem::ReadableBytes(int64_t bytes) {
  float size = static_cast<float>(bytes);
  // Megabytes begin at 1048576 bytes: 1572864 gives 1.5 MB, 2048 gives 2 KB, and a negative count
  // gives 0 KB.
  return bytes >= 1 << 20 ? Filled("{0:0.0} MB", size / (1 << 20)) : Filled("{0:0} KB", std::max(size / 1024, 0.0f));
}

std::string CacheSystem::PerSecond(float bytes) {
  if (bytes <= 0) return "";
  return bytes > 1 << 20 ? Filled("{0:0.00} MB/s", bytes / (1 << 20)) : Filled("{0:0.00} KB/s", bytes / 1024);
}

std::string CacheSystem::ConvertKilobytesToReadableSize(double bytes) { return QueltNumbers::Bytes(bytes); }

// ---- sizes

void CacheSystem::CalculateFilesTotalSize(std::vector<std::string> links, Action<int64_t> total,
                                          Action<int, int> progress) {
  // The arguments are parameters of Run so that they live in the coroutine's frame after this
  // method has returned. The captures of a lambda would end with the lambda.
  struct Local {
    static Task<> Run(Own<CacheSystem> files, std::vector<std::string> links, Action<int64_t> total,
                      Action<int, int> progress) {
      total(co_await files->Measure(std::move(links), std::move(progress)));
    }
  };
  Local::Run(Own<CacheSystem>(this), std::move(links), std::move(total), std::move(progress)).Forget();
}

Task<int64_t> CacheSystem::Measure(std::vector<std::string> links, Action<int, int> progress) {
  const Online::Place& backend = Online::Backend();
  if (backend.here) std::erase_if(links, [&](const std::string& link) { return link.starts_with(backend.address); });
  const int count = static_cast<int>(links.size());
  progress(0, count);
  std::deque<Task<int64_t>> running;
  int64_t total = 0;
  for (int begun = 0, done = 0; done < count;) {
    // At most 16 requests run at once. Of 20 links, 16 begin together and the 17th starts when one
    // of them has ended.
    while (begun < count && running.size() < ParallelHeads)
      running.push_back(MeasureOne(links[static_cast<size_t>(begun++)]));
    // Whichever ends first makes room for the next.
    auto ended = std::find_if(running.begin(), running.end(), [](const auto& one) { return one.Done(); });
    // With none ready it looks again in the next frame. After one has ended it looks at once, so
    // several that are ready are summed without a wait between them.
    if (ended == running.end()) {
      co_await NextFrame();
      continue;
    }
    total += ended->Result();
    running.erase(ended);
    progress(++done, count);
  }
  co_return total;
}

Task<int64_t> CacheSystem::MeasureOne(std::string link) {
  auto request = Make<WebRequest>("HEAD", Link::Normal(link));
  request->timeout = HeadSeconds;
  co_await request->Send(Online::Way());
  if (request->result != WebRequest::Result::Success) {
    Log::Warning("[CacheSystem] no size for " + link + ": " + request->error);
    co_return 0;
  }
  // A missing, unreadable or negative length counts as 0, like a failed request, so the total may
  // be too low but one bad link doesn't spoil it.
  co_return std::max<int64_t>(Numbers::ParseLong(request->Answer("content-length")).value_or(0), 0);
}

// ---- content bundles

void CacheSystem::MeasureAddressables(std::vector<std::string> keys, Action<int64_t, const std::string&> lacking) {
  BundleLoader* loader = BundleLoader::Instance.Get();
  if (keys.empty() || !loader) return lacking(-1, "");
  const Failed unknown = [lacking](const std::string&) { lacking(-1, ""); };
  const Failed noPlan = {loader, [=](const std::string&) {
                           loader->DownloadSize(keys, [lacking](int64_t bytes) { lacking(bytes, ""); }, unknown);
                         }};
  // If the ledger fails, the loader is asked for the size only when it can't report cached
  // content; otherwise the answer is -1.
  QueltDownloadLedger::Measure(keys, lacking, BundleLoader::CanReportCachedContent() ? unknown : noPlan);
}

Task<CacheSystem::Lacking> CacheSystem::MeasureBundles(std::vector<std::string> keys) {
  auto measured = std::make_shared<TaskSource<Lacking>>();
  MeasureAddressables(std::move(keys), [measured](int64_t bytes, const std::string& manifest) {
    measured->Complete(Lacking{bytes, manifest});
  });
  return measured->task();
}

void CacheSystem::DownloadAddressableWithoutQueue(std::string key, bool ask, Action<> finished, Failed failed,
                                                  Action<float> percent, std::string subject) {
  RunBundle(std::move(key), ask, std::move(finished), std::move(failed), std::move(percent), std::move(subject))
      .Forget();
}

Task<> CacheSystem::RunBundle(std::string key, bool ask, Action<> finished, Failed failed, Action<float> percent,
                              std::string subject) {
  // From here until the question is answered, another call that asks about this key is declined.
  // One that doesn't ask passes.
  if (ask && !asked_.insert({key}).second) co_return failed(QueltLoc::Get("download.declined"));  // a second press
  const Lacking lacking = co_await MeasureBundles({key});
  // Fewer than 1 byte means that nothing is lacking or that the size is unknown (-1); then nobody
  // is asked.
  const bool allowed =
      lacking.bytes < 1 || !ask || co_await questions->Permission(lacking.bytes, subject, {finished, failed});
  // Released before either outcome is told, so a callback may ask for the same key again.
  if (ask) asked_.erase({key});
  if (lacking.bytes < 1) co_return finished();
  if (!allowed) co_return failed(QueltLoc::Get("download.declined"));
  // The manifest is remembered only once the bundle has landed, and before finished is called, so
  // a failed download isn't recorded.
  auto landed = [finished, manifest = lacking.manifest] {
    QueltDownloadLedger::Remember(manifest);
    finished();
  };
  BundleLoader::Instance->Download({key}, [percent](int64_t, float share) { percent(share); }, landed, failed);
}
