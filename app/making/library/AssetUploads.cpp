#include "app/making/library/AssetUploads.h"

#include <filesystem>

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Files.h"

namespace Quelt::UI {

using Kind = QueltObjectKinds::Kind;

struct AssetUploads::Queue {
  std::vector<Own<AssetUpload>> all;
  bool sending = false;
  int batch = 0;  // another one: what runs has been abandoned
};

AssetUploads::Queue& AssetUploads::Mine() {
  static PerRun<Queue> queue;
  return *queue;
}

const std::vector<Own<AssetUpload>>& AssetUploads::All() { return Mine().all; }
bool AssetUploads::Sending() { return Mine().sending; }

// What can't be taken is said at once, and not after everything before it was sent.
void AssetUploads::Add(const std::vector<std::string>& paths, const std::string& folder) {
  for (const std::string& path : paths) {
    const std::string name = std::filesystem::path(path).filename().string();
    const Kind kind = QueltLibrary::Guess(name);
    const uint64_t size = Files::Size(path);
    const char* problem = kind == Kind::Other              ? "assets.unknownKind"
                          : size == 0                      ? "assets.isEmpty"
                          : size > QueltLibrary::MostBytes ? "assets.isTooLarge"
                                                           : nullptr;
    if (problem) {
      QueltToasts::ShowKeyWith(problem, ToastKind::Error, {name});
      continue;
    }
    auto upload = Make<AssetUpload>();
    upload->file = {name, path};
    upload->name = name.substr(0, name.rfind('.'));
    upload->kind = kind;
    upload->folder = QueltLibrary::Normalize(folder);
    Mine().all.push_back(upload);
  }
  Start();
}

void AssetUploads::Start() {
  if (!std::exchange(Mine().sending, true)) Send().Forget();
  (*Changed)();
}

void AssetUploads::Retry(AssetUpload& upload) {
  if (upload.state != AssetUpload::Failed) return;
  upload.state = AssetUpload::Waiting;
  upload.progress = 0;
  Start();
}

void AssetUploads::Dismiss(AssetUpload& upload) {
  Own<AssetUpload> keep(&upload);
  std::erase_if(Mine().all, [&](const auto& known) { return known.Get() == &upload; });
  upload.stop.Request();
  (*Changed)();
}

void AssetUploads::DismissAll() {
  const std::vector<Own<AssetUpload>> all = Mine().all;
  for (const auto& upload : all) {
    if (upload->state == AssetUpload::Waiting || upload->state == AssetUpload::Running) Dismiss(*upload);
  }
}

void AssetUploads::Forget() {
  Queue& queue = Mine();
  const std::vector<Own<AssetUpload>> all = std::exchange(queue.all, {});
  queue.sending = false;
  ++queue.batch;
  for (const auto& upload : all) upload->stop.Request();
}

Task<> AssetUploads::Send() {
  const int batch = Mine().batch;
  int stored = 0, failed = 0;
  for (;;) {
    const auto& all = Mine().all;
    auto next = std::ranges::find(all, AssetUpload::Waiting, [](const auto& upload) { return upload->state; });
    if (next == all.end()) break;
    const Own<AssetUpload> upload = *next;
    upload->state = AssetUpload::Running;
    (*Changed)();
    Library::Sending sending{{upload.Get(), [upload = upload.Get()](float done) { upload->progress = done; }},
                             upload->stop.token()};
    Reading<LibraryItem> made = co_await QueltLibrary::Add(upload->file, upload->name, upload->folder, sending);
    if (Mine().batch != batch) co_return;
    if (made) {
      upload->state = AssetUpload::Finished;
      ++stored;
    } else if (!upload->stop.Requested()) {
      upload->state = AssetUpload::Failed;
      ++failed;
      QueltToasts::ShowKeyWith("assets.failedOne", ToastKind::Error, {upload->name});
    }
    (*Changed)();
  }
  Mine().sending = false;
  std::erase_if(Mine().all, [](const auto& upload) { return upload->state == AssetUpload::Finished; });
  if (stored == 1 && !failed)
    QueltToasts::ShowKey("assets.uploadedOne", ToastKind::Success);
  else if (stored)
    QueltToasts::Success(QueltLoc::Plural("assets.uploadedMany", stored, {std::to_string(stored)}));
  (*Changed)();
}

}  // namespace Quelt::UI
