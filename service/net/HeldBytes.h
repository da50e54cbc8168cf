#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>

// Counts what is held for each of several people right now, so that nobody has too much at once. From any thread.
class HeldBytes {
 public:
  // They count as long as the answer lives. None: with these it would be more than `most`.
  std::shared_ptr<void> Take(const std::string& who, size_t bytes, size_t most);

 private:
  struct Sums {
    std::mutex lock;
    std::map<std::string, size_t> all;  // under the lock
  };
  const std::shared_ptr<Sums> sums_ = std::make_shared<Sums>();
};
