#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "base/PerRun.h"

struct IQueltRecord;

// The elements that were removed since this world opened: nobody brings them back by accident. What the makers of the
// space removed, the room remembers for those who come later, until the space is saved without it.
class QueltRemovedObjects {
 public:
  static int Visit() { return visit; }
  static void NextVisit();  // a world opens or closes
  static void Note(const std::string& id, int bornInVisit, bool byPlay = false);
  // Play is about to take it away, as its makers had it: whoever stops play brings it back.
  static void Keep(std::shared_ptr<const IQueltRecord> record);
  static std::vector<std::shared_ptr<const IQueltRecord>> TakenByPlay();  // also before this device came
  static void TellTaken(const std::string& id);                           // by whoever takes it away
  static bool WasRemoved(const std::string& id);                          // by those who make the space
  static bool IsGone(const std::string& id) { return WasRemoved(id) || taken->contains(id); }
  static void Forget(const std::string& id);               // it is brought back
  static void TellRoom(const std::string& id);             // by whoever removes it
  static void Settle(const std::set<std::string>& saved);  // the space is saved without them

 private:
  static inline PerRun<int> visit;
  static inline PerRun<std::set<std::string>> removed, taken;                             // in this visit; by play
  static inline PerRun<std::map<std::string, std::shared_ptr<const IQueltRecord>>> kept;  // of those
};
