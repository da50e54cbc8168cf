#pragma once
#include <set>
#include <string>

#include "base/PerRun.h"

// The elements that were removed since this world opened: nobody brings them back by accident.
class QueltRemovedObjects {
 public:
  static int Visit() { return visit; }
  static void NextVisit();  // a world opens or closes
  static void Note(const std::string& id, int bornInVisit, bool byPlay = false);
  static bool WasRemoved(const std::string& id) { return removed->contains(id); }  // by those who make the space
  static bool IsGone(const std::string& id) { return WasRemoved(id) || taken->contains(id); }
  static void Forget(const std::string& id);  // it is brought back

 private:
  static inline PerRun<int> visit;
  static inline PerRun<std::set<std::string>> removed, taken;  // in this visit; by play
};
