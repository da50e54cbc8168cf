#include "app/space/elements/QueltBlob.h"

#include <unordered_set>

#include "app/space/elements/QueltElementProps.h"

Json QueltBlob::Parse(std::string_view properties) {
  if (properties.empty()) return Json::object();
  Reading<Json> read = ReadJson(properties);
  return read && read->is_object() ? std::move(*read) : Json::object();
}

std::string QueltBlob::Write(const Json& object) { return object.empty() ? "" : WriteJson(object); }

bool QueltBlob::IsInspectorKey(std::string_view key) {
  static const std::unordered_set<std::string> known = [] {
    std::vector<std::string> names = RecordKind::Of<QueltElementProps>().Names();
    return std::unordered_set<std::string>(names.begin(), names.end());
  }();
  return known.contains(std::string(key));
}

std::string QueltBlob::KeepExtras(std::string_view current, std::string_view incoming) {
  Json merged = Parse(incoming);
  const Json present = Parse(current);
  size_t own = merged.size();
  for (const auto& [key, value] : present.items()) {
    if (!IsInspectorKey(key) && !merged.contains(key)) merged[key] = value;
  }
  return merged.size() == own ? std::string(incoming) : Write(merged);
}
