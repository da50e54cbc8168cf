#pragma once
#include "app/interface/panels/CreatorLists.h"

namespace Quelt::Creator {

class QueltPlayerSetupPanel;
struct RoleDef;

// What the rows share that features add to a role's page: lists of things of the scene or of the library.
struct RoleRows {
  using Things = std::vector<CreatorLists::Option>;
  static Things Sorted(Things things);  // by name; those that are called the same get a number

  // One of a role's lists, such as its items.
  using ListOf = std::vector<std::string>& (*)(RoleDef&);
  static void Chips(Node& section, QueltPlayerSetupPanel& panel, const Things& things, ListOf list);
};

}  // namespace Quelt::Creator
