#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <unordered_set>

// Keeps the folder of cached files from growing for ever: above a ceiling its oldest files go.
class QueltCacheTrim {
 public:
  static constexpr uint64_t CeilingBytes = uint64_t{4} << 30;
  static constexpr double TrimTo = 0.8;  // of the ceiling

  // The names of what is left and holds something; none if the folder can't be read. Takes its time: not for frames.
  using Names = std::unordered_set<std::string>;
  static std::optional<Names> Trim(const std::string& folder, uint64_t ceiling = CeilingBytes);
};
