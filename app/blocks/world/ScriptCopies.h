#pragma once
#include <string_view>

class Node;

// Which things of the room are copies that scripts made, and of what: the room keeps it. So somebody else can go on
// with their scripts when their maker has left, and all copies of a page go when it stops.
class ScriptCopies {
 public:
  static constexpr std::string_view Prefix = "cn_copy_";
  static constexpr const char* Placed = "placed";  // in place of a page: things that stay until the session ends
  static void Remember(const std::string& pageId, const Node& copy, const Node* source);
  static bool IsCopy(int32_t view);
  static void AdoptOrphans();
  static void RemoveAll(const std::string& pageId);
  static void Begin();  // with the program
};
