/*
 * Finds the documents that a text names by scanning for patterns, without parsing JSON, so it also
 * works on scripts and on JSON nested in strings. PdfsIn looks for numbers, ForEachName for
 * endings of 16 letters; the sets drop duplicates.
 */
#include "service/storage/DocumentNames.h"

#include <algorithm>

#include "base/Numbers.h"

// After "doc" or "pdf" come quotes, with as many escapes as there are texts within texts, a colon and the number.
std::set<int64_t> PdfsIn(std::string_view text) {
  constexpr size_t Most = 1000;
  std::set<int64_t> numbers;
  for (std::string_view word : {"doc", "pdf"}) {
    for (size_t at = text.find(word); at != text.npos && numbers.size() < Most; at = text.find(word, at)) {
      at = text.find_first_not_of("\\\"", at + word.size());
      if (at == text.npos || text[at] != ':') continue;
      at = text.find_first_not_of("\\\" ", at + 1);
      if (at == text.npos) break;
      size_t end = std::min(text.find_first_not_of("0123456789", at), text.size());
      // At most 18 digits are read, which fit into 64 bits. A 0, or no digits at all, names
      // nothing.
      const int64_t number = Numbers::ParseLong(text.substr(at, std::min<size_t>(end - at, 18))).value_or(0);
      if (number) numbers.insert(number);
      at = end;
    }
  }
  return numbers;
}

namespace {

// Names in the library end in "_" and random letters; see NewName in Documents.cpp.
template <class Found>
void ForEachName(std::string_view text, Found found) {
  constexpr size_t Length = 16;
  for (size_t at = text.find('_'); at != text.npos; at = text.find('_', at)) {
    ++at;
    // The run must be exactly 16 long; 15 or 17 do not count. Another "_" ends it and starts the
    // next search.
    const size_t end = std::min(text.find_first_not_of("abcdefghijkmnpqrstuvwxyz23456789", at), text.size());
    if (end - at == Length) found(at, end);
  }
}

}  // namespace

std::set<std::string> DocumentsIn(std::string_view said) {
  std::set<std::string> names;
  for (int64_t number : PdfsIn(said)) names.insert(std::to_string(number));
  ForEachName(said, [&](size_t from, size_t end) { names.emplace(said.substr(from, end - from)); });
  return names;
}

std::set<std::string> LibraryNamesIn(std::string_view text) {
  std::set<std::string> names;
  ForEachName(text, [&](size_t letters, size_t end) {
    // Walks back from the "_" over small letters, so "see q_" and 16 letters gives the name from
    // "q" on.
    size_t from = letters - 1;
    while (from > 0 && text[from - 1] >= 'a' && text[from - 1] <= 'z') --from;
    names.emplace(text.substr(from, end - from));
  });
  return names;
}
