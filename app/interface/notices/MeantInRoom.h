#pragma once
#include <vector>

#include "base/AnyOf.h"
#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Where one sees what the moment is about: the faces of those who speak, and the things that one is to use now. The
// task, the name of the space and the map make way for them: `WordsBehind` tells them when.
struct MeantInRoom {
  std::vector<Rect> faces, things;  // in pixels
  std::vector<Rect> usable;         // on phones: what fingers look for, while nothing of it has the focus yet
  std::vector<Rect> bystanders;     // faces of characters who say nothing now: only the open card of the task minds
  std::vector<Rect> task;           // what the current one is about: its own card stands beside that, or folds
  std::vector<Rect> heads;          // of everybody near, oneself among them: what opens by itself stands beside them
  Rect ownHead;                     // empty where one doesn't see it
  // The view is close to what hands work on, at a bench or a board: `WordsInRoom::IsCloseWork` tells it to the screen.
  bool isCloseWork = false;
  std::vector<Rect> work;  // where that is; none: it fills the picture
  static inline PerRun<Event<MeantInRoom&>> Asked;
  static inline PerRun<Event<std::vector<Vector3>&>> Speakers;  // the middle of each head in the room
  static inline PerRun<AnyOf<>> IsTaskNew;  // until it or its hint has been read, things don't count
};

}  // namespace Quelt::UI
