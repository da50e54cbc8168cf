#pragma once
#include <cstdint>
#include <filesystem>
#include <mutex>

// A folder of files that can be made again, each in a folder of its own kind. Those that nobody has used for longest go
// when all together take too much.
class CacheFolder {
 public:
  using Path = std::filesystem::path;
  static constexpr uint64_t Most = 768 << 20;  // bytes
  explicit CacheFolder(Path folder, uint64_t most = Most) : folder_(std::move(folder)), most_(most) {}

  bool Take(const Path& draft, const Path& place);  // moves a new file in; false when there is none
  void Use(const Path& file);                       // somebody reads it

 private:
  void MakeRoom();  // under the lock

  const Path folder_;
  const uint64_t most_;
  std::mutex lock_;
  uint64_t bytes_ = 0;  // under the lock
  bool isCounted_ = false;
};
