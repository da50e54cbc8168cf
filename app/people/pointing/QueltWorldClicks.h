#pragma once
#include "base/AnyOf.h"
#include "base/Math.h"
#include "base/PerRun.h"

class Collider;

// Clicks on things in the world count only while nothing covers it: a film in a window, a quiz, the loading cover.
class QueltWorldClicks {
 public:
  static constexpr float Reach = 60;  // metres

  static inline PerRun<AnyOf<>> covered;  // `QueltWorldClicks::covered->Add(&FilmWindow::IsOpen)`
  static bool Blocked() { return (*covered)(); }

  // Whether a click there would do something to a thing in the world.
  static bool WouldCount(Vector2 pixel);
  // What isn't seen takes no clicks from what is behind it. While people build, they get hold of everything.
  static bool Passes(const Collider& collider);
};

// A thing in the world as a whole: who clicks or uses a part of it means the thing.
class WorldThing {
 public:
  virtual std::string_view UseWith() const = 0;  // one of the words of `QueltInteractable`

 protected:
  ~WorldThing() = default;
};

// A component whose thing does something when it is clicked, or may: the mouse pointer shows it.
class WorldClickable {
 public:
  virtual bool ClickWouldOpen() = 0;  // now, if nothing stands before it

 protected:
  ~WorldClickable() = default;
};
