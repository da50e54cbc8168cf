#pragma once
#include <string_view>

namespace Quelt::Creator {

// Remembers the deeds of the person here in this session, for tasks that ask about it later: `Note("talk", character)`,
// `Note("use", control, item)`. It is a value of theirs in the room, so that the next class begins with none, and
// whoever comes back finds theirs again.
class TaskMemory {
 public:
  static constexpr const char* Key = "ob.did";
  static constexpr size_t Most = 8000;  // bytes; the oldest goes first
  static void Note(std::string_view deed, std::string_view id, std::string_view how = {});
  static bool Has(std::string_view deed, std::string_view id, std::string_view how = {});  // in any case of letters
};

}  // namespace Quelt::Creator
