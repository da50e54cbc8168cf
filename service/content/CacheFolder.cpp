/*
 * Keeps a folder below a size by a running sum of bytes, and reads the folder itself only at the
 * first new file or when the sum would pass the limit. Use renews a file's write time, and
 * MakeRoom removes files by that time, oldest first.
 */
#include "service/content/CacheFolder.h"

#include <algorithm>
#include <vector>

bool CacheFolder::Take(const Path& draft, const Path& place) {
  std::error_code failed;
  const uint64_t size = std::filesystem::file_size(draft, failed);
  if (failed) return false;
  std::lock_guard hold(lock_);
  if (!isCounted_ || bytes_ + size > most_) MakeRoom();
  // After MakeRoom, which may just have removed this very folder because it had become empty.
  std::filesystem::create_directories(place.parent_path(), failed);
  std::filesystem::rename(draft, place, failed);
  if (failed) return false;
  bytes_ += size;
  return true;
}

void CacheFolder::Use(const Path& file) {
  std::error_code ignored;
  std::filesystem::last_write_time(file, std::filesystem::file_time_type::clock::now(), ignored);
}

// Down to three quarters, so that the folder isn't read for each new file.
void CacheFolder::MakeRoom() {
  struct Kept {
    std::filesystem::file_time_type used;
    uint64_t size;
    Path file;
  };
  std::vector<Kept> all;
  std::error_code ignored;
  bytes_ = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder_, ignored)) {
    if (!file.is_regular_file(ignored)) continue;
    all.push_back({file.last_write_time(ignored), file.file_size(ignored), file.path()});
    bytes_ += all.back().size;
  }
  isCounted_ = true;
  if (bytes_ < most_) return;
  std::ranges::sort(all, {}, &Kept::used);
  for (const Kept& oldest : all) {
    // With the default limit of 768 MiB, removing starts at 768 and ends once less than 576 are
    // left.
    if (bytes_ < most_ / 4 * 3) return;
    std::filesystem::remove(oldest.file, ignored);
    std::filesystem::remove(oldest.file.parent_path(), ignored);  // unless it holds more
    bytes_ -= oldest.size;
  }
}
