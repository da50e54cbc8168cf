#pragma once
#include <future>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// Which file of the cache folder holds what came from a link. Reads its list, and clears up, beside the main thread;
// who asks before that is done waits for it.
class CacheIndex {
 public:
  static constexpr uint64_t CeilingBytes = uint64_t{4} << 30;  // above it the oldest files go, down to TrimTo
  static constexpr double TrimTo = 0.8;
  static constexpr std::string_view FileName = "objects.json";

  explicit CacheIndex(std::string folder, uint64_t ceiling = CeilingBytes);

  std::string FileOf(const std::string& link);  // its path; empty if there is none
  void Record(const std::string& link, const std::string& name);
  void Drop(const std::string& link);  // with its file
  size_t Count() { return Names().size(); }
  const std::string& folder() const { return folder_; }

  static std::string NameFor(std::string_view link);  // empty for no link

 private:
  using Map = std::unordered_map<std::string, std::string>;
  struct Found {
    std::string name;
    uint64_t size;
    int64_t written;
  };
  static Map Open(const std::string& folder, uint64_t ceiling);
  static std::vector<Found> Trimmed(const std::string& folder, uint64_t ceiling);
  static bool Write(const std::string& folder, const Map& names);
  Map& Names();

  std::string folder_;
  std::future<Map> opening_;
  Map names_;
  bool behind_ = false;  // the list on the disk lacks something
};
