#pragma once
#include "app/activity/items/ItemUnit.h"

namespace Quelt::Creator {

struct DropAccepts {
  std::vector<std::string> types, tags;
  FIELDS(types, tags)
  bool Anything() const { return types.empty() && tags.empty(); }
};

struct DropWrong {
  static constexpr const char *Refuse = "refuse", *Accept = "accept";
  std::string action = Refuse;
  LocText message;  // empty: the usual one
  FIELDS(Named("do", action), message)
};

// The settings of a place for items.
struct DropSpotBlock {
  static constexpr std::array<const char*, 4> Arrangements{"row", "grid", "pile", "free"};
  static constexpr const char *TakeBack = "takeBack", *Stay = "stay", *Vanish = "vanish";
  static constexpr std::array<const char*, 3> Afters{TakeBack, Stay, Vanish};
  static constexpr const char *Shared = "shared", *Personal = "personal";
  std::string name;  // empty: that of the thing
  DropAccepts accepts;
  DropWrong wrong;
  int holds = 5;  // items; below 1: as many as come
  std::string arrange = "row";
  int goal = 0;        // right items that complete it; below 1: none
  bool notice = true;  // when it is complete
  std::string total;   // the key of a property whose values are added up
  std::string contents = Shared;
  std::string after = TakeBack;
  FIELDS(name, accepts, wrong, holds, arrange, goal, notice, total, contents, after)

  bool IsPersonal() const { return contents == Personal; }
};

// An item in a drop spot.
struct SpotEntry {
  ItemUnit unit;
  bool right = false;
  int by = 0;  // actor number
  int slot = 0;
  std::vector<float> at;  // where it was put, from the spot; only where items lie as people put them
  bool gone = false;      // it vanished when it came
  std::string id;
  FIELDS(Named("u", unit), Named("r", right), by, Named("s", slot), Named("p", at), Named("g", gone), id)
};

}  // namespace Quelt::Creator
