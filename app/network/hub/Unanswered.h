#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/PerRun.h"
#include "base/Task.h"

class RoomPlayer;

namespace Quelt::Creator {

// What this device has asked others for, until they have answered: points, a role, where a thing hangs. Scripts wait
// for it before a block that builds on it, so each block finds done what the ones above it did.
//
//   const Unanswered::Kinds points = Unanswered::Of("score");  // requests and notices "score.*"
//   if (Unanswered::Awaits(points)) co_await Unanswered::Answered(points);
class Unanswered {
 public:
  using Kinds = uint32_t;                  // a bit for each
  static Kinds Of(std::string_view kind);  // the first word of a request, or the call of a thing
  // What other people were told matters only to who is about them: `whom`, an actor.
  static bool Awaits(Kinds kinds, int32_t whom = 0) { return kinds & *now_ && Look(kinds, whom); }
  static Task<> Answered(Kinds kinds, int32_t whom = 0);  // two seconds at most, in which the line was well
  static void Boot();

  // ---- for the hub, and for things
  static void Asked(std::string_view request);                   // another device, which decides
  static void Told(std::string_view notice, const RoomPlayer&);  // somebody else, whose device acts on it
  static void Called(std::string_view call);                     // what comes back in the room's order

 private:
  struct Parts;
  static void Note(std::string_view kind, int32_t whom);
  static bool Look(Kinds kinds, int32_t whom);
  static inline PerRun<Kinds> now_{0u};
};

}  // namespace Quelt::Creator
