/*
 * Sends files to the library one after another and remembers the unfinished ones for the person's
 * next visit. Add checks files and queues them, Start sees to it that a single Send runs, and Send
 * takes the first Waiting upload until there is none. An upload goes from Waiting to Running and
 * on to Finished or Failed; Retry or another Add makes a Failed one wait again. Add, Retry,
 * Dismiss and Follow each store the queue with Keep and raise Changed.
 */
#include "app/making/library/AssetUploads.h"

#include <filesystem>
#include <fstream>

#include "app/backend/session/PersonMemory.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

using Kind = QueltObjectKinds::Kind;

struct AssetUploads::Queue {
  std::vector<Own<AssetUpload>> all;
  bool sending = false, restored = false;
};

namespace {

constexpr const char* Left = "quelt.assets.uploads";

// Pictures, models and PDFs tell what they are by their first bytes.
bool IsWhatItsNameSays(const std::string& path, Kind kind) {
  // Twelve bytes are just what WEBP needs, with RIFF at 0 and WEBP at 8 to 11. Where a file is
  // shorter, zeros remain.
  std::string begins(12, '\0');
  std::ifstream(path, std::ios::binary).read(begins.data(), static_cast<std::streamsize>(begins.size()));
  const std::string ending = Text::Lower(std::filesystem::path(path).extension().string());
  if (ending == ".glb") return begins.starts_with("glTF");
  if (ending == ".pdf") return begins.starts_with("%PDF");
  if (kind != Kind::Image) return true;
  return begins.starts_with("\x89PNG") || begins.starts_with("\xFF\xD8") ||
         (begins.starts_with("RIFF") && begins.ends_with("WEBP"));
}

struct LeftUpload {
  std::string path, folder;
  bool failed = false;
  FIELDS(path, folder, failed)
};

}  // namespace

AssetUploads::Queue& AssetUploads::Mine() {
  static PerPerson<Queue> queue;
  // restored is set before the reading, so a call of Mine from within can't start it again.
  if (!std::exchange(queue->restored, true)) Restore(*queue);
  return *queue;
}

// ---- what is left when they sign out

void AssetUploads::Restore(Queue& queue) {
  for (const LeftUpload& left : Record::Read<std::vector<LeftUpload>>(PersonMemory::Text(Left, "[]")).OrDefault()) {
    queue.all.push_back(Of(left.path, left.folder));
    if (left.failed || !Files::Exists(left.path)) queue.all.back()->state = AssetUpload::Failed;
  }
  if (!queue.all.empty()) GoOn().Forget();
}

Task<> AssetUploads::GoOn() {
  // Restore runs inside whichever call first needs the queue; waiting a frame keeps sending and
  // Changed out of that call.
  co_await NextFrame();
  Start();
}

void AssetUploads::Keep() {
  std::vector<LeftUpload> left;
  for (const auto& upload : Mine().all) {
    // A Running upload is stored as not failed, so after a break it is queued again and sent from
    // the start.
    if (upload->state != AssetUpload::Finished)
      left.push_back({upload->file.path, upload->folder, upload->state == AssetUpload::Failed});
  }
  if (left.empty())
    PersonMemory::Remove(Left);
  else
    PersonMemory::SetText(Left, Record::Write(left));
}

// ---- the queue

const std::vector<Own<AssetUpload>>& AssetUploads::All() { return Mine().all; }
bool AssetUploads::Sending() { return Mine().sending; }

// Files that can't be taken are refused at once, not after all before them were sent.
void AssetUploads::Add(const std::vector<std::string>& paths, const std::string& folder) {
  for (const std::string& path : paths) {
    const std::string name = std::filesystem::path(path).filename().string();
    const Kind kind = MediaLibrary::Guess(name);
    const uint64_t size = Files::Size(path);
    const char* problem = kind == Kind::Other              ? "assets.unknownKind"
                          : size == 0                      ? "assets.isEmpty"
                          : size > MediaLibrary::MostBytes ? "assets.isTooLarge"
                          : !IsWhatItsNameSays(path, kind) ? "assets.isSomethingElse"
                                                           : nullptr;
    if (problem) {
      QueltToasts::ShowKeyWith(problem, ToastKind::Error, {name});
      continue;
    }
    const Own<AssetUpload> upload = Of(path, folder);
    // The same file for the same folder is queued once, unless the earlier one is Finished; a
    // Failed one waits again instead. Folders are compared in the form that Of gives them.
    auto same = std::ranges::find_if(Mine().all, [&](const auto& known) {
      return known->file.path == path && known->folder == upload->folder && known->state != AssetUpload::Finished;
    });
    if (same == Mine().all.end())
      Mine().all.push_back(upload);
    else if ((*same)->state == AssetUpload::Failed)
      (*same)->state = AssetUpload::Waiting;
  }
  Keep();
  Start();
}

Own<AssetUpload> AssetUploads::Of(const std::string& path, const std::string& folder) {
  auto upload = Make<AssetUpload>();
  const std::string name = std::filesystem::path(path).filename().string();
  upload->file = {name, path};
  // photo.old.png becomes photo.old; with no dot, rfind gives npos and the whole name stays.
  upload->name = name.substr(0, name.rfind('.'));
  upload->kind = MediaLibrary::Guess(name);
  upload->folder = MediaLibrary::Normalize(folder);
  return upload;
}

void AssetUploads::Start() {
  // A running Send finds new uploads by itself; a second one would send beside it.
  if (!std::exchange(Mine().sending, true)) Send().Forget();
  (*Changed)();
}

void AssetUploads::Retry(AssetUpload& upload) {
  if (upload.state != AssetUpload::Failed) return;
  upload.state = AssetUpload::Waiting;
  upload.progress = 0;
  Keep();
  Start();
}

void AssetUploads::Dismiss(AssetUpload& upload) {
  // The queue may hold the last share of the upload, and its stop is still needed after the erase.
  Own<AssetUpload> keep(&upload);
  std::erase_if(Mine().all, [&](const auto& known) { return known.Get() == &upload; });
  upload.stop.Request();
  Keep();
  (*Changed)();
}

void AssetUploads::DismissAll() {
  // A copy, because Dismiss erases from the queue. Failed uploads stay.
  const std::vector<Own<AssetUpload>> all = Mine().all;
  for (const auto& upload : all) {
    if (upload->state == AssetUpload::Waiting || upload->state == AssetUpload::Running) Dismiss(*upload);
  }
}

void AssetUploads::Follow(const std::string& from, const std::string& to) {
  for (const auto& upload : Mine().all) {
    if (upload->folder.empty() || !MediaLibrary::Within(upload->folder, from)) continue;
    // This changes a Running upload too; Send compares the folder after its wait and moves the
    // file on.
    upload->folder = to.empty() ? "" : MediaLibrary::Moved(upload->folder, from, to);
  }
  Keep();
  (*Changed)();
}

Task<> AssetUploads::Send() {
  const int visit = PersonMemory::Visit();
  int stored = 0, failed = 0;
  for (;;) {
    const auto& all = Mine().all;
    auto next = std::ranges::find(all, AssetUpload::Waiting, [](const auto& upload) { return upload->state; });
    if (next == all.end()) break;
    // Dismiss may take it from the queue during the wait; this share keeps it alive, and with it
    // the raw pointers below.
    const Own<AssetUpload> upload = *next;
    upload->state = AssetUpload::Running;
    (*Changed)();
    Library::Sending sending{{upload.Get(), [upload = upload.Get()](float done) { upload->progress = done; }},
                             upload->stop.token()};
    const std::string folder = upload->folder;
    Reading<LibraryItem> made = co_await MediaLibrary::Add(upload->file, upload->name, folder, sending);
    // After another visit has begun, Mine may be someone else's queue, so nothing more is touched.
    if (visit != PersonMemory::Visit()) co_return;
    if (made && upload->folder != folder) {  // it went elsewhere meanwhile
      co_await MediaLibrary::Update(*made, {.folder = upload->folder});
      if (visit != PersonMemory::Visit()) co_return;
      if (!MediaLibrary::CountWithin(folder)) MediaLibrary::ForgetFolder(folder);
    }
    if (made) {
      upload->state = AssetUpload::Finished;
      ++stored;
    } else if (!upload->stop.Requested()) {
      // Reached only without a stop: an upload that Dismiss ended is no failure to report.
      upload->state = AssetUpload::Failed;
      ++failed;
      QueltToasts::ShowKeyWith("assets.failedOne", ToastKind::Error, {upload->name});
    }
    Keep();
    (*Changed)();
  }
  // There is no wait between finding nothing to send and this line, so a Start can't fall in
  // between and be lost.
  Mine().sending = false;
  std::erase_if(Mine().all, [](const auto& upload) { return upload->state == AssetUpload::Finished; });
  // One stored and one failed gives the plural message with 1; nothing stored gives none, as
  // failures were told one by one.
  if (stored == 1 && !failed)
    QueltToasts::ShowKey("assets.uploadedOne", ToastKind::Success);
  else if (stored)
    QueltToasts::Success(QueltLoc::Plural("assets.uploadedMany", stored, {std::to_string(stored)}));
  (*Changed)();
}

}  // namespace Quelt::UI
