#pragma once
#include <functional>
#include <string>
#include <vector>

// Drop-downs that offer the records of a feature: blocks keep the ids, people read the names, also after a change of
// name. One that is gone reads as `goneKey` says.
//
//   RecordLists::AddByName("creator.paths", &QueltPaths::All, "flow.creator.pathGone");  // things with Id() and Name()
//   RecordLists::Add("creator.roles", [] { return std::vector<NamedRecord>{...}; }, "flow.creator.roleGone");
//
// `DynamicDropdownRegistry::Changed("creator.paths")` when they may be others.
struct NamedRecord {
  std::string id, name;
};

class RecordLists {
 public:
  using All = std::function<std::vector<NamedRecord>()>;
  static void Add(const char* list, All all, const char* goneKey);  // offered in this order
  static std::vector<NamedRecord> Sorted(std::vector<NamedRecord> all);
  template <class Things>
  static void AddByName(const char* list, Things (*things)(), const char* goneKey) {
    Add(
        list,
        [things] {
          std::vector<NamedRecord> all;
          for (const auto* one : things()) all.push_back({one->Id(), one->Name()});
          return Sorted(std::move(all));
        },
        goneKey);
  }
};
