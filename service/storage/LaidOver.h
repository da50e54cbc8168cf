#pragma once
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "service/net/Reply.h"

// Thrown in a write that finds something else than it was prepared for.
struct ChangedMeanwhile : std::runtime_error {
  ChangedMeanwhile() : std::runtime_error("somebody else has saved this meanwhile") {}
};

// Everybody waits for a write. So what somebody has changed is laid over what is stored before it, and once more where
// others have saved in between.
template <class Prepare, class Write>
auto WritePrepared(Prepare prepare, Write write) {
  for (int tries = 0; tries < 50; ++tries) {
    prepare();
    try {
      return write();
    } catch (const ChangedMeanwhile&) {}
  }
  throw Refusal{503, "busy", "Others save this again and again. Please try it later."};
}

// What somebody has changed, laid over a stored text.
class LaidOver {
 public:
  using Merge = std::function<std::string(std::string_view stored)>;
  explicit LaidOver(Merge merge) : merge_(std::move(merge)) {}

  void Prepare(std::string_view stored) {
    if (stored_ == stored) return;
    text_ = merge_(stored);
    stored_ = stored;
  }
  const std::string& On(std::string_view stored) const {
    if (stored_ != stored) throw ChangedMeanwhile();
    return text_;
  }

 private:
  Merge merge_;
  std::optional<std::string> stored_;
  std::string text_;
};
