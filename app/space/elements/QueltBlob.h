#pragma once
#include "base/data/Json.h"
#include "base/data/Record.h"

// What an element keeps of itself is one object: what the inspector sets, by the names of the fields of
// `QueltElementProps`, and beside that a block for each feature that has something to do with it.
class QueltBlob {
 public:
  static Json Parse(std::string_view properties);  // an empty object where it isn't one
  static std::string Write(const Json& object);    // empty for an empty object
  static bool IsInspectorKey(std::string_view key);
  // The new properties, with all of the present ones that the inspector knows nothing of.
  static std::string KeepExtras(std::string_view current, std::string_view incoming);

  // One feature's part; none where there is no such object.
  static std::optional<Json> Block(std::string_view properties, std::string_view kind);
  template <class T>
  static std::optional<T> Block(std::string_view properties, std::string_view kind) {
    std::optional<Json> block = Block(properties, kind);
    Reading<T> read = block ? Record::Read<T>(*block, Record::Blocks) : Reading<T>::Failed("");
    return read ? std::optional(std::move(*read)) : std::nullopt;
  }
  // The properties with this block in place of the old one. A null takes it away.
  static std::string WithBlock(std::string_view properties, std::string_view kind, Json block);
  static std::vector<std::string> BlockNames(std::string_view properties);
};
