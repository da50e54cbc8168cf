#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/PerRun.h"

// The options of a drop-down that change with the space: its things, its variables, its roles. Blocks store the values;
// people read what `say` makes of them.
struct DropdownList {
  using Options = std::vector<std::string>;
  std::function<Options()> options;
  std::function<Options(const std::string& linked)> optionsFor;  // for those that depend on another input of the block
  std::function<std::string(const std::string& value, const std::string& blockId)>
      say;  // none: as the block's text has it
  std::function<std::string(const std::string& value, const std::string& linked)> sayFor;  // with `optionsFor`
  bool ofObjects = false;  // of the space: the editor lets people pick one there
};

// All such lists by their key. A feature adds its own in its Start.cpp, at `start.Loaded`:
// `DynamicDropdownRegistry::Register("creator.roles", {.options = &Roles})`.
class DynamicDropdownRegistry {
 public:
  static void Register(std::string_view providerId, DropdownList list);
  static const DropdownList* Get(std::string_view providerId);  // none if unknown
  static void Changed(std::string_view providerId);             // its options may be others now
  static inline PerRun<Event<const std::string&>> OptionsChanged;
  // One of its names is another now: what was chosen by the old one follows.
  static void Rename(std::string_view providerId, const std::string& from, const std::string& to);
  static inline PerRun<Event<const std::string&, const std::string&, const std::string&>> Renamed;
};

// Who may be addressed: the values below, then the roles and teams that the space has.
class AudienceDropdownProvider {
 public:
  static const std::map<std::string, std::vector<std::string>, std::less<>>& Keys();  // lists "audience." + key
  static inline PerRun<std::function<std::vector<std::string>()>> Groups;             // "role:" or "team:" with an id
  static inline PerRun<std::function<std::string(const std::string& group)>> GroupName;  // none: it is gone
  static void NotifyGroupsChanged();
};

void RegisterLanguageDropdowns();  // variables, messages, keys, audiences
