#pragma once
#include <span>
#include <vector>

#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Where on the screen one can read something that stands in the room, a board, a sheet, a sign, or what somebody says
// there. Nothing else that floats lies over it for long. What can be read is `Readable`; a bubble is `SaidInRoom`.
//
// What floats has one order of rank, and the lower moves, folds or fades: what is said, and what one reads; prompts;
// the task; names, that of the space among them; the map.
class WordsInRoom {
 public:
  static const std::vector<Rect>& Now();   // in pixels; looked up a few times a second
  static bool LieUnder(const Rect& area);  // in pixels, too
  // Whether one would miss a part of them for a card. A small sign may lie below it: there are many.
  static bool AreCutBy(const Rect& area, bool alsoSmall = false);
  static inline PerRun<Event<std::vector<Rect>&>> Asked;
  static const std::vector<Rect>& Said();  // the bubbles among them: they come before all else
  static inline PerRun<Event<std::vector<Rect>&>> SaidAsked;
  static bool AreSaid();                         // in a bubble, or as a line at the foot of the screen
  static inline PerRun<bool> lineIsTold{false};  // the second of them
  static std::span<const Rect> Signs();          // what stands there
  static const std::vector<Rect>& Heads();
  static const Rect& OwnHead();                 // the one among them that moves with the view
  static const std::vector<Rect>& Task();       // what the current one is about
  static bool IsTaskUnder(const Rect& area);    // in pixels: one would miss it
  static bool IsUsableUnder(const Rect& area);  // on phones: a finger would miss a thing
  // The handles of what somebody changes: notices and the names of things keep off these, too.
  static const std::vector<Rect>& Handles();
  static inline PerRun<Event<std::vector<Rect>&>> HandlesAsked;
  // The view is close to what hands work on. The map and the marks of guides are gone then, the task is a line, and
  // scores leave the middle of the picture if they would lie on the work.
  static bool IsCloseWork();
  static bool IsWorkUnder(const Rect& area);  // in pixels
  static double StandsFor();                  // seconds for which whoever may read has neither walked nor looked around
};

// Tells what lies over words of the room when to make way. It does so for whoever stands still and reads, not for each
// sign that passes while one looks around, but at once for what is being said.
class WordsBehind {
 public:
  // What is large, and leaves a line where it makes way, also does so for small signs and for whoever stands there. It
  // comes back once all has been free for a while, not between two signs that one passes.
  enum Kind : uint8_t { Usual, MakesWayForAll };
  WordsBehind() = default;
  explicit WordsBehind(Kind kind) : kind_(kind) {}
  bool HaveChanged(const Rect& area);  // in pixels; ask in each frame: it has to make way from now on, or no longer
  bool AreRead() const { return areRead_; }

 private:
  Kind kind_ = Usual;
  bool areRead_ = false;
  double changesAt_ = 0;  // if nothing changes until then
};

}  // namespace Quelt::UI
