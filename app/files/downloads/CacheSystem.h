#pragma once
#include <deque>
#include <memory>

#include "app/files/downloads/BundleLoader.h"
#include "app/files/downloads/CacheIndex.h"
#include "app/files/downloads/Link.h"
#include "base/AnyOf.h"
#include "base/Only.h"
#include "rooms/web/WebRequest.h"

class DownloadQuestions;

// Files that were fetched by their links, kept on this device, and the downloads that bring them.
//
//   CacheSystem& files = *CacheSystem::Instance.Get();
//   std::string path = files.isFileExists(link);
//   if (path.empty()) files.DownloadObject({.links = {link}, .callback = {this, &Chair::OnFile}, .callbackfail = ...});
class CacheSystem final : public Component {
 public:
  using Failed = Action<const std::string&>;
  static constexpr size_t ParallelObjects = 4, ParallelFiles = 6, ParallelHeads = 16;
  static constexpr int RetriesPerFile = 2, HeadSeconds = 15;
  static constexpr double QuietSeconds = 45;  // without a new byte
  static constexpr const char* CancelledReason = "cancelled";
  static constexpr const char* DeniedReason = "Download denied";  // by the person who was asked
  static inline Only<CacheSystem> Instance;

  // ---- the files
  std::string isFileExists(const std::string& link);  // its path here; empty if it has to be fetched
  bool doesModelExist(const std::string& link) { return !isFileExists(link).empty(); }
  bool Keep(const std::string& link, std::string_view bytes);
  Task<bool> KeepCopy(std::string link, std::string path);  // of a file of this device
  void SaveIntoJson(const std::string& link, const std::string& name) { (*index_)->Record(link, name); }
  std::optional<std::vector<ObjectJsonData>> getFilesJsonList() { return (*index_)->Lines(); }
  void Forget(const std::string& link);  // the next time it is fetched again
  // For who found its file unreadable: drops it, and answers whether it is worth fetching again, which it is once.
  bool DropDamaged(const std::string& link);
  // Fetches a file for people, by its own name, into a folder beside the cache. The log says what came of it.
  Task<> DownloadFile(std::string link);

  static std::string CacheName(std::string_view link) { return CacheIndex::NameFor(link); }
  static std::string Extension(std::string_view link) { return Link::Extension(link); }
  // Why what a server sent is not the file, told by its first bytes; empty if it may be.
  static std::string NotTheFile(std::string_view link, std::string_view contentType, std::string_view head);
  static bool HasGltfSignature(std::string_view bytes) { return bytes.starts_with("glTF"); }
  static std::string_view Head(std::string_view body [[clang::lifetimebound]]) { return body.substr(0, 4); }
  static Task<std::string> WriteOut(std::string path, std::string body);  // beside the main thread; answers why not

  static std::string ReadableBytes(int64_t bytes);
  static std::string PerSecond(float bytes);
  static std::string ConvertKilobytesToReadableSize(double bytes);

  // ---- downloads: what is not here yet, a few at once. A missing file doesn't stop one, an unreachable server does.
  // One ends unheard when the objects that would be told have ended.
  struct Request {
    std::vector<std::string> links;
    std::vector<std::string> addressables;  // keys of content bundles
    Action<> callback;
    Failed callbackfail;                         // "cancelled", "Download denied", or what went wrong
    bool showAcceptanceUi = false;               // asks before anything is fetched
    Action<float, const std::string&> progress;  // 0 to 1, and how fast
    Action<int, int> onCheckProgress;            // sizes known, of how many
    Action<int64_t, int64_t> bytes;              // here, and expected
  };
  void DownloadObject(Request wanted);  // the fifth waits until one of four has ended
  // For one's own list, at once, with a ready text for its progress.
  struct OwnRequest {
    std::vector<std::string> links;
    Action<> callback;
    Action<const std::string&> onProgress;
    Failed onFail;
    bool showAcceptanceUi = false;
    std::string subject;
  };
  void DownloadWithoutQueue(OwnRequest wanted);
  void CancelEntryDownloads();
  void resetDownloader();
  float progressOf(const std::string& link) const;  // 0 to 1; below 0 when it is not under way
  bool isAlreadyDownloading(const std::string& link) const { return downloadsList.contains(link); }
  float GlobalProgress() const;
  static void OnFailedToDownloadObject(const std::string& reason);
  static inline PerRun<AnyOf<>> entering;  // somebody enters a space, and reads at home of what went wrong
  static inline PerRun<Event<>> goHome;    // a space can't be shown without its files

  bool isDownloading = false;
  int currentFileReached = 1, downloadingElementsCount = 0;
  int64_t TotalBytesToDownload = 0, BytesDownloaded = 0;

  // ---- sizes
  void CalculateFilesTotalSize(std::vector<std::string> links, Action<int64_t> total, Action<int, int> progress = {});
  // The bytes that keys of content bundles still need here, -1 if nobody knows, and a text to remember once they came.
  void MeasureAddressables(std::vector<std::string> keys, Action<int64_t, const std::string&> lacking);
  // One content bundle, if it is missing.
  void DownloadAddressableWithoutQueue(std::string key, bool ask, Action<> finished, Failed failed,
                                       Action<float> percent = {}, std::string subject = {});

  Ref<DownloadQuestions> questions;
  void AbandonQuestions();  // as if all were declined

  void OnCreate() override;

 private:
  struct FileBatch;
  using Batch = std::shared_ptr<FileBatch>;
  struct Lacking {
    int64_t bytes = -1;
    std::string manifest;
  };
  std::vector<std::string> Missing(const std::vector<std::string>& links);
  Task<> Run(Request wanted);
  Task<> RunOwn(OwnRequest wanted);
  Task<> RunBundle(std::string key, bool ask, Action<> finished, Failed failed, Action<float> percent,
                   std::string subject);
  Batch Begin(std::vector<std::string> links);
  bool Ended(FileBatch& batch) const;
  void FinishRun(const FileBatch& batch);
  Task<> Slot(Batch batch, size_t slot);
  enum class Outcome { Landed, LeftOut, Unreachable, Refused };
  Task<Outcome> Attempt(Batch batch, size_t slot, std::string link, int number);
  Task<> Save(Batch batch, std::string link, Own<WebRequest> request, int64_t declared);
  void Reach(const FileBatch& batch);
  void Release(const std::string& link, const Own<WebRequest>& request);
  Task<int64_t> Measure(std::vector<std::string> links, Action<int, int> progress);
  Task<int64_t> MeasureOne(std::string link);
  Task<Lacking> MeasureBundles(std::vector<std::string> keys);

  Live<std::unique_ptr<CacheIndex>> index_;
  std::set<std::string> checkedFiles, damagedFiles;
  std::set<std::vector<std::string>> asked_;  // lists about which somebody is being asked
  size_t activeDownloads = 0;
  bool draining = false;
  int cancelSerial = 0, resets_ = 0;
  int64_t completedFileBytes = 0, addressablesTotalBytes = 0;
  std::deque<Request> myQueue;
  std::map<std::string, Own<WebRequest>> downloadsList;
  std::vector<Own<DownloadTicket>> entryDownloads;
};
