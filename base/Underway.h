#pragma once
#include <map>
#include <optional>
#include <string>

#include "base/Task.h"

// Results that are still being read, by name: for callers that can't await them and ask again in each frame.
template <class T>
class Underway {
 public:
  // None as long as it goes on; `begin` starts it. What came of it is told once: whoever asks later begins anew.
  template <class F>
  std::optional<T> Get(const std::string& name, F begin) {
    const auto [found, isNew] = all_.try_emplace(name);
    if (isNew) found->second = begin();
    if (!found->second.Done()) return std::nullopt;
    const Task<T> task = std::move(found->second);
    all_.erase(found);
    return task.Failed() ? T() : task.Result();
  }

 private:
  std::map<std::string, Task<T>> all_;
};
