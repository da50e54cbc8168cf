#pragma once
#include <string>
#include <vector>

#include "base/PerRun.h"
#include "base/Task.h"

namespace Quelt::Creator {

struct RoleDef;

// What somebody begins with in a role: things, a list of tasks. Each feature hands out its own, on the device of who
// gets the role: `RoleGifts::Add(&GiveItems)`. Everybody gets the gifts of a role once, until they begin anew.
class RoleGifts {
 public:
  using Give = void (*)(const RoleDef& role);
  static void Add(Give give) { givers_->push_back(give); }
  static void Boot();

 private:
  static Task<> HandOut(std::string role);
  static inline PerRun<std::vector<Give>> givers_;
};

}  // namespace Quelt::Creator
