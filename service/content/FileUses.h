#pragma once
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <set>
#include <thread>
#include <unordered_map>

#include "service/storage/Storage.h"

// Knows which stored row names which uploaded file: a version of a document, an element of a scene, a file of a
// library. A file goes once nothing has named it for a day.
//
// Triggers on every table keep count, so that no feature can forget to. Uploaded documents name files as well: the
// template of a scene lists its pictures.
class FileUses {
 public:
  static constexpr int64_t Patience = 24 * 3600;  // seconds: who uploads a file names it later

  FileUses(Storage& storage, std::filesystem::path folder);
  ~FileUses();
  void Watch();  // all tables there are by now
  void Begin();  // clears away what isn't needed, now and every hour
  int Clear();   // does so once; answers how many files went

  // Files that are named outside of the database: in open rooms.
  std::function<std::set<std::string>()> others = [] { return std::set<std::string>(); };
  // Asked before it clears: features forget what nobody needs any more, which may name files.
  std::vector<std::function<void()>> forget;

 private:
  std::set<std::string> Used(Database& database, const std::set<std::string>& there, std::set<std::string> used);
  const std::vector<uint32_t>& InFile(const std::string& name, const std::set<std::string>& there);
  void InParts(const std::vector<std::string>& files, const std::function<bool(Database&, const std::string&)>& work,
               const std::function<void(const std::string&)>& after = {});

  Storage& storage_;
  const std::filesystem::path folder_;
  // What each file names, as places in `known_`. A file never changes, and may name a million others.
  std::unordered_map<std::string, std::vector<uint32_t>> inFiles_;
  std::unordered_map<std::string, uint32_t> places_;
  std::vector<std::string> known_;
  std::mutex lock_;
  std::condition_variable ending_;
  bool ended_ = false;  // under the lock
  std::thread thread_;
};
