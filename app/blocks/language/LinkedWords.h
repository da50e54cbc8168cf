#pragma once
#include <functional>
#include <string>

// What people read for an option whose words depend on what is chosen beside it: the phrases of a character. Such a
// list has none in its `DropdownList`.
//
//   LinkedWords::Add("creator.character_phrases", &SayPhrase);   // std::string(value, character)
class LinkedWords {
 public:
  using Say = std::function<std::string(const std::string& value, const std::string& linked)>;
  static void Add(std::string_view list, Say say);
  static const Say* Of(std::string_view list);  // none: it has no such words
};
