#pragma once
#include <map>

#include "base/data/Record.h"

// How far a person has read a document. Programs and the service keep copies: merging gives the same in any order.
struct DocReading {
  std::optional<std::string> opened;  // for the first time: "2025-03-04T09:05:00Z"
  float seconds = 0;
  std::vector<std::string> read;  // sections
  int percent = 0, version = 0;   // of the document, when it was opened last
  std::optional<std::string> name;
  FIELDS(Named("o", opened), Named("t", seconds), Named("r", read), Named("p", percent), Named("v", version),
         Named("n", name))

  bool HasRead(std::string_view section) const;
  void Merge(const DocReading& other);  // of the same document and person
};

// All readings, by the name of the document: "sheet:doc_7g3k", "pdf:12".
struct DocReadings : std::map<std::string, DocReading, std::less<>> {
  static DocReadings Read(const Json& tree);  // without those that can't be read
  Json Write() const;
  void Merge(const DocReadings& other);
};
