/*
 * Collects file names from links in plain or gzip-packed text. A KnownFileNames spares the
 * unpacking: while it lives, its thread gets the given names for exactly those packed bytes.
 */
#include "service/storage/FileNames.h"

#include <utility>

#include "base/data/GZip.h"

namespace {
thread_local const KnownFileNames* known = nullptr;
}

KnownFileNames::KnownFileNames(std::string_view packed, const std::set<std::string>& names)
    : packed_(packed), names_(names), before_(std::exchange(known, this)) {}

// Brings back the one before, so they may nest but must end in reverse order. Text and names are
// only referred to and must outlive it.
KnownFileNames::~KnownFileNames() { known = before_; }

std::set<std::string> FileNamesIn(std::string_view text) {
  constexpr std::string_view Folder = "files", Digits = "0123456789abcdef";
  constexpr size_t Length = 32;
  if (text.starts_with("\x1f\x8b")) {
    if (known && text == known->packed_) return known->names_;
    const std::optional<std::string> whole = GZip::Unpack(text);
    // Only one layer is unpacked; text that is still packed then, or cannot be unpacked, names
    // nothing.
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
