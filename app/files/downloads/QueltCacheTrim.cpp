#include "app/files/downloads/QueltCacheTrim.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <ctime>

#include "app/files/downloads/CacheIndex.h"
#include "base/Log.h"
#include "base/Workers.h"

namespace {

struct Found {
  std::string name;
  uint64_t size = 0;
  timespec written = {};
};

class Folder {
 public:
  explicit Folder(const std::string& path) : directory_(::opendir(path.c_str())) {}
  Folder(const Folder&) = delete;
  ~Folder() {
    if (directory_) ::closedir(directory_);
  }
  explicit operator bool() const { return directory_; }
  bool Remove(const Found& file) const { return ::unlinkat(::dirfd(directory_), file.name.c_str(), 0) == 0; }

  std::vector<Found> Files() const {
    std::vector<Found> files;
    while (const dirent* entry = ::readdir(directory_)) {
      if (entry->d_name[0] != '.' && entry->d_name != CacheIndex::FileName) files.push_back({entry->d_name});
    }
    constexpr size_t Together = 256;
    Workers::Each((files.size() + Together - 1) / Together, [&](size_t piece) {
      for (size_t i = piece * Together; i < std::min(files.size(), (piece + 1) * Together); ++i) {
        struct stat about;
        if (::fstatat(::dirfd(directory_), files[i].name.c_str(), &about, 0) != 0 || !S_ISREG(about.st_mode)) continue;
        files[i].size = static_cast<uint64_t>(about.st_size);
        files[i].written = about.st_mtim;
      }
    });
    return files;
  }

 private:
  DIR* directory_;
};

bool Older(const Found& a, const Found& b) {
  return std::pair(a.written.tv_sec, a.written.tv_nsec) < std::pair(b.written.tv_sec, b.written.tv_nsec);
}

}  // namespace

std::optional<QueltCacheTrim::Names> QueltCacheTrim::Trim(const std::string& path, uint64_t ceiling) {
  const Folder folder(path);
  if (!folder) {
    if (errno == ENOENT) return Names();
    Log::Warning(std::string("[QueltCacheTrim] skipped: ") + std::strerror(errno));
    return {};
  }
  std::vector<Found> files = folder.Files();
  // Half-written files of a program that was killed.
  std::erase_if(files, [&](const Found& file) {
    return file.name.ends_with(".aside") && file.written.tv_sec < std::time(nullptr) - 3600 && folder.Remove(file);
  });
  uint64_t total = 0;
  for (const Found& file : files) total += file.size;
  if (total > ceiling) {
    std::sort(files.begin(), files.end(), Older);
    const uint64_t wanted = static_cast<uint64_t>(static_cast<double>(ceiling) * TrimTo), before = total;
    size_t gone = 0;
    for (Found& file : files) {
      if (total <= wanted) break;
      if (!folder.Remove(file)) continue;
      total -= std::exchange(file.size, 0);
      ++gone;
    }
    Log::Info("[QueltCacheTrim] removed " + std::to_string(gone) + " cached file(s), " +
              std::to_string((before - total) >> 20) + " MB, leaving " + std::to_string(total >> 20) + " MB");
  }
  Names left;
  left.reserve(files.size());
  for (Found& file : files) {
    if (file.size) left.insert(std::move(file.name));  // a power cut leaves empty ones
  }
  return left;
}
