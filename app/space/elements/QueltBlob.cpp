/*
 * Reads and rewrites the JSON text in which an element keeps inspector settings and feature blocks
 * side by side. The functions take text and give back new text or parts of it, and hold no state
 * of the element. IsInspectorKey separates the two sorts of member, which KeepExtras and
 * BlockNames depend on.
 */
#include "app/space/elements/QueltBlob.h"

#include <unordered_set>

#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"

Json QueltBlob::Parse(std::string_view properties) {
  if (properties.empty()) return Json::object();
  Reading<Json> read = ReadJson(properties);
  return read && read->is_object() ? std::move(*read) : Json::object();
}

std::string QueltBlob::Write(const Json& object) { return object.empty() ? "" : WriteJson(object); }

bool QueltBlob::IsInspectorKey(std::string_view key) {
  static const std::unordered_set<std::string> known = [] {
    // The names come from the fields of `QueltElementProps`, so a field added there counts as the
    // inspector's without a change here.
    std::vector<std::string> names = RecordKind::Of<QueltElementProps>().Names();
    return std::unordered_set<std::string>(names.begin(), names.end());
  }();
  return known.contains(std::string(key));
}

// With {"volume":1,"door":{}} present and {"size":2} incoming, the result has `size` and `door`.
// `volume` goes, since the inspector leaves out what it doesn't set. Where both have a key, the
// incoming one wins.
std::string QueltBlob::KeepExtras(std::string_view current, std::string_view incoming) {
  Json merged = Parse(incoming);
  const Json present = Parse(current);
  size_t own = merged.size();
  for (const auto& [key, value] : present.items()) {
    if (!IsInspectorKey(key) && !merged.contains(key)) merged[key] = value;
  }
  // Members are only added above, so an equal count means nothing was, and the incoming text is
  // returned unchanged.
  return merged.size() == own ? std::string(incoming) : Write(merged);
}

std::optional<Json> QueltBlob::Block(std::string_view properties, std::string_view kind) {
  // Some blocks are long, and most elements don't have the one that is looked for.
  if (properties.find("\"" + std::string(kind) + "\"") == properties.npos) return std::nullopt;
  // The quoted word may also be a value or stand deeper in the tree, so only the parsed top level
  // decides.
  Json tree = Parse(properties);
  auto found = tree.find(kind);
  return found != tree.end() && found->is_object() ? std::optional(std::move(*found)) : std::nullopt;
}

std::string QueltBlob::WithBlock(std::string_view properties, std::string_view kind, Json block) {
  Json made = Json::object();
  auto& members = made.get_ref<Json::object_t&>();
  const std::shared_ptr<const Json> before = QueltObjectRecord::Blob(std::string(properties));
  for (const auto& [key, value] : before->items()) {
    if (key != kind)
      AddMember(members, key) = value;
    else if (!block.is_null())
      AddMember(members, key) = std::exchange(block, nullptr);
  }
  if (!block.is_null()) AddMember(members, std::string(kind)) = std::move(block);
  return Write(made);
}

std::vector<std::string> QueltBlob::BlockNames(std::string_view properties) {
  std::vector<std::string> names;
  const Json tree = Parse(properties);
  for (const auto& [key, value] : tree.items()) {
    // Members unknown to the inspector that are not objects, such as a plain number, are not
    // blocks.
    if (value.is_object() && !IsInspectorKey(key)) names.push_back(key);
  }
  return names;
}
