#pragma once
#include <initializer_list>
#include <string_view>

#include "app/room/RoomTool.h"

namespace Quelt::Creator {

// Which of the makers' tools fills which lists, by the names that these have in scripts: "quizzes", "roles". Each tool
// says it once; whoever finds a list empty is led there.
class ListMakers {
 public:
  static void Add(std::string_view tool, std::initializer_list<std::string_view> lists);
  static KeptTool Of(std::string_view list);  // null: no tool makes them
};

}  // namespace Quelt::Creator
