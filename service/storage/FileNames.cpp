#include "service/storage/FileNames.h"

#include "base/GZip.h"

std::set<std::string> FileNamesIn(std::string_view text) {
  constexpr std::string_view Folder = "files", Digits = "0123456789abcdef";
  constexpr size_t Length = 32;
  if (text.starts_with("\x1f\x8b")) {
    const std::optional<std::string> whole = GZip::Unpack(text);
    return whole && !whole->starts_with("\x1f\x8b") ? FileNamesIn(*whole) : std::set<std::string>();
  }
  std::set<std::string> names;
  for (size_t at = text.find(Folder); at != std::string_view::npos; at = text.find(Folder, at)) {
    at += Folder.size();
    size_t name = at;
    while (name < text.size() && text[name] == '\\') ++name;  // JSON within JSON may write "\/"
    if (name >= text.size() || text[name++] != '/') continue;
    const size_t end = std::min(text.find_first_not_of(Digits, name), text.size());
    if (end - name == Length) names.emplace(text.substr(name, Length));
  }
  return names;
}
