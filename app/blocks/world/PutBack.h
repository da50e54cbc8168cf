#pragma once
#include "app/blocks/pages/PageManager.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

class RuntimeMadeObject;

// Gives makers who stop a page the space back as they have made it: what its blocks have moved, changed, hidden or
// deleted. What other pages still use, and what somebody holds, stays as it is.
class PutBack {
 public:
  static void Stop(PageData& page);
  // Runs a page for everybody. If its scripts have ended it themselves, the space is put back first.
  static void Run(PageData& page);
  // The whole space, for those who begin anew in it: what any script has changed, and what people have carried away. On
  // one device, of a maker if there is one.
  static void All();
  static void Here();  // what scripts have changed for the person here alone
  // What the person here alone has of them: copies of their own, other words and places, and whether they are seen. The
  // others go on with the rest.
  static void Own();
  // Brings back things that scripts have deleted: as their makers placed them if one of these is here, else as part of
  // play, which nobody saves.
  static Task<> Deleted();
  static bool Misses();                                                // any of it isn't back yet
  static inline PerRun<AnyOf<const RuntimeMadeObject&>> BeginsHidden;  // though its record shows it
  // The scene keeps it for the next group where people have put it.
  static inline PerRun<AnyOf<const Node&>> Stays;
  // Whatever else moves this thing for the page is to stop; or for the person here alone.
  static inline PerRun<Event<Node&>> Ending, EndingHere;
  // The space is put back as it was before this page ran: what its scripts gave to people is taken back as well.
  static inline PerRun<Event<const std::string&>> Stopped;
  static void Boot();
};
