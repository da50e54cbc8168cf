#pragma once
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// Who is inside a turnstile, and how many have gone through. The device that decides writes it.
struct TurnstileState {
  static constexpr std::string_view Key = "ts.";  // of the room's values, with the id of the turnstile
  int n = 0;                                      // people who have gone through
  int c = 0;                                      // how many of them before it was last closed
  int p = 0, l = 0;                               // who came in last, and who went through last; 0: nobody
  std::vector<int> in;                            // everybody who is inside now
  FIELDS(n, c, p, l, in)

  static TurnstileState Of(std::string_view id);
  void Write(const std::string& id) const;
  bool Has(int actor) const { return actor != 0 && std::ranges::find(in, actor) != in.end(); }
  void Add(int actor);
  void Remove(int actor);
};

}  // namespace Quelt::Creator
