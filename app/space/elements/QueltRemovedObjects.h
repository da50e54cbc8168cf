#pragma once
#include <set>
#include <string>

#include "base/PerRun.h"

// The elements that were removed since this world opened: nobody brings them back by accident. What the makers of the
// space removed, the room remembers for those who come later, until the space is saved without it.
class QueltRemovedObjects {
 public:
  static int Visit() { return visit; }
  static void NextVisit();  // a world opens or closes
  static void Note(const std::string& id, int bornInVisit, bool byPlay = false);
  static bool WasRemoved(const std::string& id);  // by those who make the space
  static bool IsGone(const std::string& id) { return WasRemoved(id) || taken->contains(id); }
  static void Forget(const std::string& id);               // it is brought back
  static void TellRoom(const std::string& id);             // by whoever removes it
  static void Settle(const std::set<std::string>& saved);  // the space is saved without them

 private:
  static inline PerRun<int> visit;
  static inline PerRun<std::set<std::string>> removed, taken;  // in this visit; by play
};
