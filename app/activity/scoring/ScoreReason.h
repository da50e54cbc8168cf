#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// Why somebody got points. Where the system says it, it is kept as the key of a text and what stands in that, so that
// everybody reads it in their own language.
struct ScoreReason {
  std::string text;                // as somebody typed it
  std::string key;                 // else
  std::vector<std::string> about;  // names
  std::string page;                // of scripts, if one of them gives them
  FIELDS(text, key, about, page)

  ScoreReason() = default;
  ScoreReason(std::string typed) : text(std::move(typed)) {}
  ScoreReason(const char* typed) : text(typed) {}
  ScoreReason(std::string key, std::vector<std::string> about) : key(std::move(key)), about(std::move(about)) {}
  std::string Say() const;
};

}  // namespace Quelt::Creator
