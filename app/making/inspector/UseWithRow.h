#pragma once
#include <string_view>

class Node;
class RuntimeMadeObject;

namespace Quelt::Creator {

// How players use a thing: by its prompt, by a click, or both. Stands first on the pages of the roles that are used.
class UseWithRow {
 public:
  static bool Wanted(std::string_view page);  // its id
  static void Add(Node& page, RuntimeMadeObject& object);
};

}  // namespace Quelt::Creator
