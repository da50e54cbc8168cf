#pragma once
#include <future>
#include <unordered_map>

#include "app/files/downloads/QueltCacheTrim.h"
#include "base/data/Record.h"

// A line of the list: which file holds what came from a link.
struct ObjectJsonData {
  std::string link, clientName;
  FIELDS(link, clientName)
};

// Which file of the cache folder holds what came from a link. Reads its list, and clears up, beside the main thread;
// who asks before that is done waits for it.
class CacheIndex {
 public:
  static constexpr std::string_view FileName = "objects.json";

  explicit CacheIndex(std::string folder, uint64_t ceiling = QueltCacheTrim::CeilingBytes);

  std::string FileOf(const std::string& link);  // its path; empty if there is none
  void Record(const std::string& link, const std::string& name);
  void Drop(const std::string& link);  // with its file
  size_t Count() { return Names().size(); }
  std::optional<std::vector<ObjectJsonData>> Lines();  // as they stand on the disk; none without a list
  const std::string& folder() const { return folder_; }

  static std::string NameFor(std::string_view link);  // empty for no link

 private:
  using Map = std::unordered_map<std::string, std::string>;
  struct Opened {
    Map names;
    bool behind = false;
  };
  static Opened Open(const std::string& folder, uint64_t ceiling);
  static bool Write(const std::string& folder, const Map& names);
  Map& Names();

  std::string folder_;
  std::future<Opened> opening_;
  Map names_;
  bool behind_ = false;  // the list on the disk isn't as it should be
};
