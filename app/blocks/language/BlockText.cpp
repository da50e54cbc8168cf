/*
 * Finds the words for blocks, categories, options and labels in the language tables, and falls
 * back to what the block definition or the caller brings when a table has no entry. Keys are a
 * fixed prefix with a block's id or a slug behind it, so Slug decides which entries can be found
 * at all.
 */
#include "app/blocks/language/BlockText.h"

#include "app/blocks/language/BlockDefinition.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

using Quelt::UI::QueltLoc;

namespace {
std::string GetOr(const std::string& key, std::string_view otherwise) {
  return QueltLoc::Exists(key) ? QueltLoc::Get(key) : std::string(otherwise);
}
}  // namespace

std::string BlockText::Template(const BlockDefinition* block) {
  return block ? GetOr("block." + block->blockId, block->displayTemplate) : "";
}

std::string BlockText::Title(const BlockDefinition* block) {
  if (!block) return "";
  // A name of its own wins over one made from the template, where "repeat {count} times" becomes
  // "repeat … times".
  if (std::string key = "block." + block->blockId + ".name"; QueltLoc::Exists(key)) return QueltLoc::Get(key);
  static const Pattern slots("\\{[^}]+\\}"), spaces("\\s+");
  return Text::Trim(spaces.Replace(slots.Replace(Template(block), "…"), " "));
}

std::string BlockText::Description(const BlockDefinition* block) {
  return block ? GetOr("block." + block->blockId + ".desc", block->description) : "";
}

std::string BlockText::CategoryKey(std::string_view name) {
  std::string key = "blockcat." + Slug(name);
  // An empty name would ask for the bare key "blockcat.", so it is turned away whatever the table
  // has.
  return !name.empty() && QueltLoc::Exists(key) ? key : "";
}

std::string BlockText::Category(std::string_view name) {
  std::string key = CategoryKey(name);
  return key.empty() ? std::string(name) : QueltLoc::Get(key);
}

std::string BlockText::Option(std::string_view choice, std::string_view blockId) {
  if (choice.empty()) return "";
  std::string slug = Slug(choice);
  std::string general = GetOr("blockopt." + slug, choice);
  // The entry for this block beats the general one, which in turn beats the raw choice.
  return blockId.empty() ? general : GetOr("blockopt." + std::string(blockId) + "." + slug, general);
}

std::string BlockText::Nothing(std::string_view blockId, std::string_view input) {
  const std::string key = "blockopt." + std::string(blockId) + ".no_" + std::string(input);
  return QueltLoc::Get(QueltLoc::Exists(key) ? key : "flow.none");
}

std::string BlockText::Word(std::string_view label) {
  // Longer text is returned as it stands, without a look at the table.
  if (label.empty() || Text::Length(label) > 40) return std::string(label);
  return GetOr("blockword." + Slug(label), label);
}

std::string BlockText::Slug(std::string_view words) {
  std::string slug;
  // A run of other characters becomes one underscore, and none at the start: " Hello, World!"
  // gives "hello_world". Text without such letters or digits gives an empty slug.
  for (char letter : Text::Lower(words)) {
    bool plain = (letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9');
    if (plain)
      slug += letter;
    else if (!slug.empty() && slug.back() != '_')
      slug += '_';
  }
  // Underscores never double above, so taking off one is enough.
  if (slug.ends_with('_')) slug.pop_back();
  return slug;
}
