#pragma once
#include "base/data/Record.h"

namespace Quelt::Creator {

// How one person has ordered their documents, as it is kept on each of their devices and on their account.
struct OrganizerData {
  struct Kind {
    std::vector<std::string> folders;                    // sorted; no two are equal but for their case
    std::map<std::string, std::string> at;               // the folder of each document that is in one
    std::vector<std::string> fav;                        // in the order in which they were marked
    std::map<std::string, int64_t> used;                 // when it was opened last, in seconds since 1970
    std::map<std::string, std::vector<int32_t>> scenes;  // in which it was made or used
    FIELDS(folders, at, fav, used, scenes)
    bool operator==(const Kind&) const = default;

    const std::string* FindFolder(std::string_view name) const;  // in any case
    std::string MakeFolder(std::string_view name);               // or the one that there is; as it is written
    void Sort();
  };
  int v = 1;
  int64_t stamp = 0;  // when it was changed last
  std::map<std::string, Kind> kinds;
  FIELDS(v, stamp, kinds)
  bool operator==(const OrganizerData& other) const { return kinds == other.kinds; }

  // Joins the changes that both sides made since they had the same.
  static OrganizerData Merge(const OrganizerData& common, const OrganizerData& here, const OrganizerData& there);
};

}  // namespace Quelt::Creator
