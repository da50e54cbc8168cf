#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "service/net/HeldBytes.h"

class Storage;

// How much room the work of each person takes here: files, versions, scenes, results, and what is just coming. Each
// feature says how to count its part.
class StorageUse {
 public:
  static constexpr int64_t Most = 1'500'000'000;  // bytes of one person
  // So much may come at any time, since a request may also take the place of something.
  static constexpr int64_t AlwaysComes = 128 << 20;

  // Answers the bytes that belong to the person ?1.
  void Count(std::string sql) { counts_.push_back(std::move(sql)); }
  // All but files, whose sum is known at once: see Uploads. Counting takes a while, so ask before a write.
  int64_t BesideFiles(Storage& storage, int64_t person);
  bool IsFull(Storage& storage, int64_t person);  // has too much to add more
  // Counts a large request until the answer is gone. None: this person has no room for it.
  std::shared_ptr<void> LetIn(Storage& storage, int64_t person, size_t length);

 private:
  struct Counted {
    int64_t bytes = 0;
    double at = 0;
  };
  int64_t All(Storage& storage, int64_t person);

  std::vector<std::string> counts_;
  std::mutex lock_;
  std::map<int64_t, Counted> counted_;  // by person, under the lock
  HeldBytes coming_;
};
