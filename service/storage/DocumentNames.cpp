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
      const int64_t number = Numbers::ParseLong(text.substr(at, std::min<size_t>(end - at, 18))).value_or(0);
      if (number) numbers.insert(number);
      at = end;
    }
  }
  return numbers;
}

// Names in the library end in "_" and random letters; see NewName in Documents.cpp.
std::set<std::string> DocumentsIn(std::string_view said) {
  constexpr size_t Length = 16;
  std::set<std::string> names;
  for (int64_t number : PdfsIn(said)) names.insert(std::to_string(number));
  for (size_t at = said.find('_'); at != said.npos; at = said.find('_', at)) {
    ++at;
    const size_t end = std::min(said.find_first_not_of("abcdefghijkmnpqrstuvwxyz23456789", at), said.size());
    if (end - at == Length) names.emplace(said.substr(at, Length));
  }
  return names;
}
