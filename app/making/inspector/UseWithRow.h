#pragma once
class Node;
class RuntimeMadeObject;

namespace Quelt::Creator {

// How players use a thing: by its prompt, by a click, or both. Stands first on the pages of the roles that are used.
class UseWithRow {
 public:
  static void Add(Node& page, RuntimeMadeObject& object, const std::string& role);
};

}  // namespace Quelt::Creator
