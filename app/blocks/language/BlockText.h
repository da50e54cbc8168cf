#pragma once
#include <string>
#include <string_view>

struct BlockDefinition;

// What blocks say in the user's language. The catalogue has English; the tables in assets/text have the others, by keys
// such as "block.control_repeat" and "blockopt.freeze".
class BlockText {
 public:
  static std::string Template(const BlockDefinition* block);  // "repeat {count} times"
  static std::string Title(const BlockDefinition* block);     // the same with "…" for its inputs
  static std::string Description(const BlockDefinition* block);
  static std::string Category(std::string_view name);
  static std::string CategoryKey(std::string_view name);  // of the table; none if it isn't there
  static std::string Option(std::string_view choice, std::string_view blockId = {});
  static std::string Nothing(std::string_view blockId, std::string_view input);  // where nothing is chosen: "anybody"
  static std::string Word(std::string_view label);
  static std::string Slug(std::string_view words);
};
