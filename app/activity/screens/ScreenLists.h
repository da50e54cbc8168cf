#pragma once
#include <functional>
#include <string>

#include "base/NamedList.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// What ranked lists on screens can be about: who is in a zone, who has found most. Features add their own, as the
// leaderboard does: `ScreenLists::Register({.id = "leaderboard", ...})`.
class ScreenLists {
 public:
  struct Row {
    std::string left, right;
    bool mine = false;  // about who plays here
    size_t place = 0;   // that it shares with those before; 0: its own
    bool operator==(const Row&) const = default;
  };
  using Rows = std::vector<Row>;
  static void Add(Rows& rows, Row row, bool level);  // level: with the last one, whose place it shares
  struct Source {
    std::string id, nameKey;
    std::function<std::vector<std::string>()> targets;                 // ids, in the order in which makers see them
    std::function<std::string(const std::string& target)> say;         // its name; "?" where there is none
    std::function<Rows(const std::string& target, size_t most)> rows;  // the best first
    std::string list = {};                                             // from which makers choose targets elsewhere
  };
  static inline PerRun<NamedList<Source>> All;
  static const Source* Get(std::string_view id) { return All->Find(id); }
  static void Register(Source source);  // one with the same id goes
  // Rises with whatever lists may tell of: values of the room and of people, things and their blocks.
  static inline PerRun<int> Version;
  static void Boot();
};

}  // namespace Quelt::Creator
