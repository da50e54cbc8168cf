#pragma once
#include <cstdint>
#include <mutex>
#include <string>
#include <unordered_map>

#include "service/net/Http.h"

// Remembers whose sign-ins came with earlier requests, which saves a question to the database.
class Askers {
 public:
  void Note(const HttpRequest& request, int64_t person) {
    const std::string key = request.Header("authorization");
    if (key.empty() || !person) return;
    std::lock_guard hold(lock_);
    if (known_.size() >= Most) known_.clear();
    known_[std::hash<std::string>()(key)] = person;
  }
  // "person 7"; empty: nobody knows.
  std::string Of(const HttpRequest& request) const {
    std::lock_guard hold(lock_);
    const auto found = known_.find(std::hash<std::string>()(request.Header("authorization")));
    return found == known_.end() ? std::string() : "person " + std::to_string(found->second);
  }

 private:
  static constexpr size_t Most = 100'000;
  mutable std::mutex lock_;
  std::unordered_map<size_t, int64_t> known_;
};
