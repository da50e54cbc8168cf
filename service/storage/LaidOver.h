#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// What somebody has changed, laid over what others have saved meanwhile. That takes a while in large texts, and during
// a write everybody waits. So ask for it before the write as well: within, it is done again only if somebody has saved
// in between.
class LaidOver {
 public:
  using Merge = std::function<std::string(std::string_view stored)>;
  explicit LaidOver(Merge merge) : merge_(std::move(merge)) {}

  const std::string& On(std::string_view stored) {
    if (stored_ != stored) {
      text_ = merge_(stored);
      stored_ = stored;
    }
    return text_;
  }

 private:
  Merge merge_;
  std::optional<std::string> stored_;
  std::string text_;
};
