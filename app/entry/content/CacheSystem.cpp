/*
 * Finds, stores and drops downloaded files through a cache index, adds up the sizes that servers
 * report for a set of links, and puts download questions to the user one at a time. File calls go
 * through the CacheIndex made in OnCreate, so they need that to have run. Sizes come from HEAD
 * requests, a limited number at once. Questions wait in a queue that a single running AskInTurn
 * empties, while each caller of Permission polls its own entry.
 */
#include "app/entry/content/CacheSystem.h"

#include "app/entry/backend/Online.h"
#include "app/entry/content/Link.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/messages/QueltPopup.h"
#include "base/Files.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {
constexpr uint64_t LargestPage = 16384;  // error pages that pass for files are small

std::string Filled(std::string_view pattern, double value) { return Numbers::Fill(pattern, {value}); }
bool IsGltf(std::string_view body) { return body.starts_with("glTF"); }
}  // namespace

// A second instance destroys its node and returns before it makes an index, so the first one stays
// the shared instance.
void CacheSystem::OnCreate() {
  if (Instance.Get()) return Destroy(node());
  Instance = Ref<CacheSystem>(this);
  *index_ = std::make_unique<CacheIndex>(Files::Data() + "/objects/");
}

// ---- the files

std::string CacheSystem::isFileExists(const std::string& link) {
  if (link.empty()) return "";
  CacheIndex& index = **index_;
  std::string path = index.FileOf(link);
  // A missing path leaves before the insert, so a file that arrives later still gets its check.
  // The insert then limits the check to one per link for as long as checkedFiles holds it.
  if (path.empty() || !checkedFiles.insert(link).second || Link::Extension(link) != ".glb") return path;
  if (Files::Size(path) > LargestPage) return path;
  std::optional<std::string> body = Files::Read(path);
  // A file that cannot be read is still handed out; only one that was read and does not begin with
  // glTF is dropped.
  if (!body || IsGltf(*body)) return path;
  Log::Warning("[CacheSystem] " + Link::LastPart(path) + " held an error page instead of the file; dropped from the cache.");
  index.Drop(link);
  return "";
}

// Writes the file first and records it after, so a failed write adds no link to the index. An
// empty link or empty content is refused.
bool CacheSystem::Keep(const std::string& link, std::string_view bytes) {
  if (link.empty() || bytes.empty()) return false;
  std::string name = CacheName(link);
  if (!Files::Write((*index_)->folder() + name, bytes)) {
    Log::Warning("[CacheSystem] could not keep " + link);
    return false;
  }
  (*index_)->Record(link, name);
  return true;
}

void CacheSystem::Forget(const std::string& link) { (*index_)->Drop(link); }

// True means that a new download is worth trying. A second report for the same link gives false
// and leaves the file alone, which ends the circle of fetching and failing.
bool CacheSystem::DropDamaged(const std::string& link) {
  if (!damagedFiles.insert(link).second) return false;  // that is how the server has it
  Log::Warning("[CacheSystem] The copy of " + link + " on this device is unreadable; fetching it again.");
  Forget(link);
  return true;
}

// Answers with words for what came instead, or an empty string if nothing speaks against the body.
// The type is matched by its beginning, so "Text/HTML; charset=utf-8" counts as a page too.
std::string CacheSystem::NotTheFile(std::string_view extension, std::string_view contentType, std::string_view body) {
  bool page = extension == ".html" || extension == ".htm";
  if (!page && Text::Lower(contentType).starts_with("text/html")) return "an HTML page";
  if (extension == ".glb" && !IsGltf(body)) return "something that is not a glTF binary";
  return "";
}

// 1572864 bytes give 1.5 MB and 512000 give 500 KB; a negative count shows as 0 KB.
std::string CacheSystem::ReadableBytes(int64_t bytes) {
  float size = static_cast<float>(bytes);
  return bytes >= 1 << 20 ? Filled("{0:0.0} MB", size / (1 << 20)) : Filled("{0:0} KB", std::max(size / 1024, 0.0f));
}

std::string CacheSystem::PerSecond(float bytes) {
  if (bytes <= 0) return "";
  return bytes > 1 << 20 ? Filled("{0:0.00} MB/s", bytes / (1 << 20)) : Filled("{0:0.00} KB/s", bytes / 1024);
}

// Takes bytes in spite of its name: AskInTurn passes its byte count unconverted.
std::string CacheSystem::ConvertKilobytesToReadableSize(double bytes) { return QueltNumbers::Bytes(bytes); }

// ---- sizes

void CacheSystem::CalculateFilesTotalSize(std::vector<std::string> links, Action<int64_t> total, Action<int, int> progress) {
  struct Local {
    // Takes an Own as a parameter, so the coroutine's frame holds the CacheSystem until the total
    // has been reported.
    static Task<> Run(Own<CacheSystem> files, std::vector<std::string> links, Action<int64_t> total, Action<int, int> progress) {
      total(co_await files->Measure(std::move(links), std::move(progress)));
    }
  };
  Local::Run(Own<CacheSystem>(this), std::move(links), std::move(total), std::move(progress)).Forget();
}

// Reports 0 of count first and then each request as it ends, in whatever order that happens. With
// no links the loop is skipped and the result is 0 at once.
Task<int64_t> CacheSystem::Measure(std::vector<std::string> links, Action<int, int> progress) {
  const int count = static_cast<int>(links.size());
  progress(0, count);
  std::deque<Task<int64_t>> running;
  int64_t total = 0;
  for (int begun = 0, done = 0; done < count;) {
    while (begun < count && running.size() < ParallelHeads) running.push_back(MeasureOne(links[static_cast<size_t>(begun++)]));
    // Whichever ends first makes room for the next.
    auto ended = std::find_if(running.begin(), running.end(), [](const auto& one) { return one.Done(); });
    if (ended == running.end()) {
      co_await NextFrame();
      continue;
    }
    // The result has to be taken before the erase, which destroys the task.
    total += ended->Result();
    running.erase(ended);
    progress(++done, count);
  }
  co_return total;
}

// A failed request, and a length that is missing, unreadable or negative, count as 0. The sum can
// come out too low, but one bad link does not stop the measuring.
Task<int64_t> CacheSystem::MeasureOne(std::string link) {
  auto request = Make<WebRequest>("HEAD", Link::Normal(link));
  request->timeout = HeadSeconds;
  co_await request->Send(Online::Way());
  if (request->result != WebRequest::Result::Success) {
    Log::Warning("[CacheSystem] no size for " + link + ": " + request->error);
    co_return 0;
  }
  co_return std::max<int64_t>(Numbers::ParseLong(request->Answer("content-length")).value_or(0), 0);
}

// ---- questions

Task<bool> CacheSystem::Permission(int64_t bytes, std::string subject) {
  // Shared by the queue, the waiting caller and the popup's two actions, so it lasts until the
  // last of them lets go.
  auto ask = std::make_shared<Ask>(Ask{bytes, std::move(subject)});
  asking.push_back(ask);
  // Only the caller that finds pumping_ false starts the pump; later ones just queue up.
  if (!std::exchange(pumping_, true)) AskInTurn().Forget();
  while (!ask->answered) co_await NextFrame();
  co_return ask->accepted;
}

Task<> CacheSystem::AskInTurn() {
  while (!asking.empty()) {
    std::shared_ptr<Ask> ask = current = asking.front();
    asking.pop_front();
    // With nothing to download, the answer is yes and no popup appears.
    if (ask->bytes <= 0) ask->answered = ask->accepted = true;
    while (!ask->answered) {
      if (!QueltPopup::IsOpen()) {  // also when another popup took its place
        std::string size = ConvertKilobytesToReadableSize(static_cast<double>(ask->bytes));
        auto answer = [ask](bool yes) {
          return Action<>([ask, yes] {
            // The first answer counts. A press that comes after AbandonQuestions changes nothing.
            if (!std::exchange(ask->answered, true)) ask->accepted = yes;
          });
        };
        bool named = !ask->subject.empty();
        QueltPopup::Ask(QueltLoc::Get(named ? "download.modelTitle" : "download.title"),
                        named ? QueltLoc::Get("download.model", {ask->subject, size}) : QueltLoc::Get("download.message", {size}),
                        QueltLoc::Get("download.allow"), QueltLoc::Get("download.cancel"), answer(true), answer(false));
      }
      co_await NextFrame();
    }
    current = nullptr;
  }
  // No wait lies between finding the queue empty and this line, so a question asked on the same
  // thread cannot slip in and be left without a pump.
  pumping_ = false;
}

void CacheSystem::AbandonQuestions() {
  bool onScreen = current && !current->answered;
  for (const auto& ask : asking) ask->answered = true;
  asking.clear();
  if (!onScreen) return;
  // Marked before the popup closes, so that neither its actions nor the loop in AskInTurn take the
  // question up again.
  current->answered = true;
  if (QueltPopup::IsOpen()) QueltPopup::Close();
}
