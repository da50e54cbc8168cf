#pragma once
#include "base/Json.h"

// What an element keeps of itself is one object: what the inspector sets, by the names of the fields of
// `QueltElementProps`, and beside that a block for each feature that has something to do with it.
class QueltBlob {
 public:
  static Json Parse(std::string_view properties);  // an empty object where it isn't one
  static std::string Write(const Json& object);    // empty for an empty object
  static bool IsInspectorKey(std::string_view key);
  // The new properties, with all of the present ones that the inspector knows nothing of.
  static std::string KeepExtras(std::string_view current, std::string_view incoming);
};
