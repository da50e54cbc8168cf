#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

class Storage;
struct Person;

// How many bytes of a person's work the database keeps: versions, scenes, results. Each feature says how to count its
// part. Files have a limit of their own, see Uploads.
class KeptRows {
 public:
  static constexpr int64_t Most = int64_t{1} << 30;  // of one person

  // Answers the bytes that belong to the person ?1.
  void Count(std::string sql) { counts_.push_back(std::move(sql)); }
  // Throws a Refusal where somebody has too much to add more. Call it before a write: counting takes a while.
  void Check(Storage& storage, const Person& person);

 private:
  struct Counted {
    int64_t bytes = 0;
    double at = 0;
  };
  std::vector<std::string> counts_;
  std::mutex lock_;
  std::map<int64_t, Counted> counted_;  // by person, under the lock
};
